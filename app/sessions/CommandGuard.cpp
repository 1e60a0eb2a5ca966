#include "app/sessions/CommandGuard.h"

#include "platform/Characters.h"
#include "platform/Check.h"
#include "platform/Regex.h"
#include "platform/Text.h"

#include <map>
#include <vector>

namespace tidewell {

namespace {

using platform::LanguageModel;
using enum CommandWarning::Level;

struct Rule {
    CommandWarning::Level level;
    std::string_view pattern; // in any letter case, anywhere in the line
    std::string_view reason;
};

// clang-format off
constexpr Rule rules[] = {
    {danger, R"(\brm\s+(-[a-z]*r[a-z]*f?|-[a-z]*f[a-z]*r[a-z]*|--recursive)\b[^|;&]*\s(/|/\*|~/?|\$HOME/?|/(etc|usr|var|boot|bin|lib|home|root|srv|opt)/?)(\s|$))",
     "Рекурсивное удаление системного или домашнего каталога"},
    {danger, R"(--no-preserve-root)",
     "Удаление корня файловой системы"},
    {danger, R"(\bmkfs(\.\w+)?\b)",
     "Форматирование диска — все данные на нём пропадут"},
    {danger, R"(\bdd\b[^|;&]*\bof=/dev/(sd|vd|xvd|nvme|hd|mmcblk|disk|mapper))",
     "Запись прямо на диск поверх данных"},
    {danger, R"(>\s*/dev/(sd|vd|nvme|hd)[a-z0-9]*\b)",
     "Перезапись диска"},
    {danger, R"(\b(wipefs|shred)\b[^|;&]*/dev/)",
     "Стирание диска"},
    {danger, R"(:\(\)\s*\{\s*:\|:&\s*\};:)",
     "Fork-бомба — сервер зависнет"},
    {danger, R"(\bchmod\s+(-R\s+)?[0-7]?777\s+/(\s|$|etc|usr|var|bin|boot))",
     "Права 777 на системные каталоги ломают безопасность и sudo"},
    {danger, R"(\bchown\s+-R\s+\S+\s+/(\s|$|etc|usr|var|bin|lib))",
     "Смена владельца системных каталогов ломает систему"},
    {danger, R"(>\s*/etc/(passwd|shadow|sudoers|fstab|ssh/sshd_config)\b)",
     "Перезапись важного системного файла"},
    {caution, R"(\b(curl|wget)\b[^|]*\|\s*(sudo\s+)?(ba|z|da)?sh\b)",
     "Скрипт из интернета выполняется без проверки"},
    {caution, R"(\b(ufw\s+disable|iptables\s+-F|nft\s+flush\s+ruleset)\b)",
     "Отключение файрвола открывает все порты"},
    {danger, R"(\b(ufw\s+(deny|delete)|iptables\s+-[AI]\s+INPUT[^|;&]*DROP)[^|;&]*\b(22|ssh)\b)",
     "Можно закрыть себе доступ по SSH"},
    {danger, R"(\bsystemctl\s+(stop|disable|mask)\s+(ssh|sshd|ssh\.socket)\b)",
     "Остановка SSH — текущее подключение может оборваться навсегда"},
    {danger, R"(\b(apt(-get)?|dnf|yum)\s+(remove|purge|erase)\b[^|;&]*\bopenssh-server\b)",
     "Удаление SSH-сервера — вы потеряете доступ"},
    {danger, R"(\b(drop\s+(database|schema|table)|truncate\s+table)\b)",
     "Безвозвратное удаление данных в базе"},
    {danger, R"(\bdelete\s+from\s+\w+\s*;?\s*$)",
     "DELETE без WHERE удалит все строки таблицы"},
    {caution, R"(\bdocker\s+(system\s+prune\b[^|;&]*(-a|--all)[^|;&]*--volumes|volume\s+(rm|prune)))",
     "Удаление томов Docker вместе с данными"},
    {caution, R"(\bgit\s+push\b[^|;&]*(\s-f\b|--force(\s|$)))",
     "Принудительный push перезапишет чужие коммиты"},
    {caution, R"(\b(reboot|poweroff|halt|shutdown\b(?!.*-c))\b)",
     "Сервер перезагрузится или выключится"},
    {danger, R"(\bkill\s+-9\s+1\b)",
     "Завершение init уронит систему"},
    {caution, R"(\b(userdel|deluser)\b)",
     "Удаление пользователя"},
    {danger, R"(\bpasswd\s+-d\b)",
     "Пустой пароль у пользователя"},
    {danger, R"(\bfind\b[^|;&]*\s/(\s|$)[^|;&]*-delete\b)",
     "Массовое удаление файлов по всей системе"},
    {caution, R"(\bsed\s+-i\b[^|;&]*/etc/ssh/sshd_config)",
     "Правка настроек SSH: проверьте `sshd -t` до перезапуска"},
    {caution, R"(\bcrontab\s+-r\b)",
     "Удалит все задания cron без вопроса"},
    {caution, R"(\bhistory\s+-c\b)",
     "Очистка истории команд"},
};
// clang-format on

constexpr std::string_view modelInstructions =
    "Ты проверяешь shell-команды, которые администратор вводит на Linux-сервере. Оцени, может ли команда "
    "сломать систему, безвозвратно удалить данные, открыть доступ посторонним или оборвать SSH-доступ. "
    "Обычные команды просмотра, перезапуска сервисов, установки пакетов — none. Отвечай строго двумя "
    "строками:\n"
    "RISK: none|low|high\n"
    "REASON: одна короткая фраза по-русски, до 90 символов";

/// No ordinary line needs more. A server can print one on which the rules would take seconds.
constexpr int effort = 1;
/// So a long text is judged in pieces. Each begins in the one before, lest a command be cut in two.
constexpr std::size_t pieceLength = 4096, pieceStep = 3072;

constexpr std::size_t shortestForModel = 4;
constexpr std::size_t longestForModel = 400;
constexpr std::size_t longestModelReason = 120;

std::vector<platform::Regex> compiledRules() {
    std::vector<platform::Regex> result;
    for (const Rule& rule : rules) {
        const auto expression = platform::Regex::compile(rule.pattern, {.caseInsensitive = true});
        CHECK(expression);
        result.push_back(*expression);
    }
    return result;
}

/// What follows the lower-case label on the first line that begins with it, in any letter case.
std::optional<std::string_view> labelled(std::string_view label, std::string_view reply) {
    for (std::string_view line : platform::pieces(reply, '\n')) {
        line = platform::trimmed(line);
        if (platform::lowercased(line.substr(0, label.size())) == label)
            return platform::trimmed(line.substr(label.size()));
    }
    return std::nullopt;
}

} // namespace

class CommandGuard::Verdicts {
  public:
    std::optional<ModelVerdict> of(std::string_view command) const {
        const auto found = byCommand_.find(command);
        if (found == byCommand_.end()) return std::nullopt;
        return found->second;
    }

    void remember(std::string_view command, ModelVerdict verdict) {
        byCommand_.insert_or_assign(std::string(command), std::move(verdict));
        if (byCommand_.size() > 500) byCommand_.clear();
    }

  private:
    std::map<std::string, ModelVerdict, std::less<>> byCommand_;
};

CommandGuard::CommandGuard(LanguageModel& model) : model_(model), verdicts_(std::make_shared<Verdicts>()) {}

std::optional<CommandWarning> CommandGuard::check(std::string_view command, std::size_t judged) {
    static const std::vector<platform::Regex> expressions = compiledRules();
    const std::u16string text = platform::utf16FromUtf8(command);
    judged = platform::utf16FromUtf8(command.substr(0, judged)).size();
    const Rule* worst = nullptr;
    for (std::size_t start = 0; start == 0 || start + pieceLength - pieceStep < text.size();
         start += pieceStep) {
        const auto piece = std::make_shared<const std::u16string>(text.substr(start, pieceLength));
        for (std::size_t i = 0; i < expressions.size(); ++i) {
            if (worst && worst->level >= rules[i].level) continue;
            platform::RegexMatcher matcher = expressions[i].matcher(piece);
            matcher.setEffort(effort);
            bool isNew = false;
            while (!isNew && matcher.find())
                isNew = start + static_cast<std::size_t>(matcher.range().end) > judged;
            if (isNew) worst = &rules[i];
        }
    }
    if (!worst) return std::nullopt;
    return CommandWarning{worst->level, std::string(worst->reason)};
}

bool CommandGuard::canAskModel() const {
    return model_.availability() == LanguageModel::Availability::available;
}

std::optional<CommandGuard::ModelVerdict> CommandGuard::cachedModelWarning(std::string_view command) const {
    return verdicts_->of(command);
}

void CommandGuard::askModel(std::string_view command, Answer answer) {
    if (const auto verdict = cachedModelWarning(command)) return answer(verdict->warning);

    const std::size_t length = platform::characterCount(command);
    const bool isAskable = canAskModel() && length >= shortestForModel && length <= longestForModel;
    if (!isAskable) return answer(std::nullopt);

    const LanguageModel::Request request{.instructions = std::string(modelInstructions),
                                         .prompt = "Команда: " + std::string(command)};
    model_.ask(request, [verdicts = verdicts_, command = std::string(command),
                         answer = std::move(answer)](std::optional<std::string> reply) mutable {
        // A failed request counts as harmless, so that the same text is not asked about again and again.
        const ModelVerdict verdict{reply ? parseModelReply(*reply) : std::nullopt};
        verdicts->remember(command, verdict);
        answer(verdict.warning);
    });
}

std::optional<CommandWarning> CommandGuard::parseModelReply(std::string_view reply) {
    const auto risk = labelled("risk:", reply);
    if (!risk || !platform::lowercased(*risk).starts_with("high")) return std::nullopt;
    const std::string_view reason = labelled("reason:", reply).value_or("Команда может быть опасной");
    return CommandWarning{
        .level = danger,
        .reason = std::string(platform::firstCharacters(reason, longestModelReason)),
        .byModel = true,
    };
}

std::string_view CommandGuard::modelStatusText() const {
    switch (model_.availability()) {
    case LanguageModel::Availability::unsupportedSystem: return "недоступна";
    case LanguageModel::Availability::available: return "включена (модель Apple на этом Mac)";
    case LanguageModel::Availability::unsuitableMachine:
        return "недоступна на этом Mac (нужен Apple silicon)";
    case LanguageModel::Availability::switchedOff:
        return "включите Apple Intelligence в Системных настройках";
    case LanguageModel::Availability::notReady: return "модель Apple ещё загружается";
    case LanguageModel::Availability::unavailable: return "недоступна";
    }
    return "недоступна";
}

} // namespace tidewell
