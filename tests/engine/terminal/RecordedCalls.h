#pragma once

#include "engine/terminal/EscapeSequenceParser.h"
#include "platform/Check.h"
#include "platform/Text.h"

#include <algorithm>
#include <string>

namespace cobaltine::testing {

inline Bytes bytesOf(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

/// Writes down what a parser calls, one line a call: `text abc`, `control 0A`, `CSI ? 1;2 h`.
///
/// Text and string data that come in pieces make one line: how they are cut is no part of the behaviour.
class RecordedCalls {
  public:
    void print(Bytes text, std::size_t ascii) {
        const auto isPrintableAscii = [](std::uint8_t byte) { return byte >= 0x20 && byte < 0x7F; };
        CHECK(!text.empty());
        CHECK(std::ranges::find_if_not(text, isPrintableAscii) - text.begin() == std::ptrdiff_t(ascii));
        addData("text", text);
    }
    void executeControl(std::uint8_t control) { add(platform::formatted("control %02X", control)); }
    void escDispatch(std::string_view collect, char final) { add("ESC" + shown(collect) + " " + final); }
    void csiDispatch(char final, const CsiParameters& parameters, std::string_view collect) {
        add("CSI" + shown(collect) + shown(parameters) + " " + final);
    }
    std::unique_ptr<DcsHandler> dcsHandler(std::string_view, const CsiParameters&, char final) {
        return final == 'z' ? nullptr : std::make_unique<RecordedDcs>(*this);
    }
    void oscDispatch(const OscCommand& command) {
        add(platform::formatted("OSC %lld", static_cast<long long>(command.code)));
        addData("payload", command.payload);
        add(platform::formatted("end %02X", command.terminator));
    }
    void apcDispatch(Bytes command) {
        CHECK(!command.empty());
        add("APC");
        addData("payload", command);
    }
    void parseError(const ParsingState& state) {
        add(platform::formatted("error %02X in state %d", state.code, static_cast<int>(state.currentState)));
    }

    const std::string& text() const { return text_; }

  private:
    class RecordedDcs final : public DcsHandler {
      public:
        explicit RecordedDcs(RecordedCalls& calls) : calls_(calls) {}
        void hook(std::string_view collect, const CsiParameters& parameters, char final) override {
            calls_.add("DCS" + shown(collect) + shown(parameters) + " " + final);
        }
        void put(Bytes data) override { calls_.addData("put", data); }
        void unhook() override { calls_.add("unhook"); }

      private:
        RecordedCalls& calls_;
    };

    static std::string shown(std::string_view collect) {
        return collect.empty() ? "" : " " + std::string(collect);
    }
    static std::string shown(const CsiParameters& parameters) {
        std::string text = " ";
        for (std::size_t i = 0; i < parameters.size(); ++i) {
            if (i > 0) text += parameters.hasSubparameter(i - 1) ? ':' : ';';
            text += std::to_string(parameters[i]);
        }
        return text;
    }

    void add(const std::string& call) {
        text_ += call + "\n";
        openData_ = {};
    }
    void addData(std::string_view name, Bytes data) {
        if (openData_ == name) {
            text_.pop_back();
        } else {
            text_.append(name) += ' ';
        }
        for (const std::uint8_t byte : data)
            text_ += byte < 0x20 || byte >= 0x7F ? platform::formatted("\\%02X", byte) : std::string(1, byte);
        text_ += '\n';
        openData_ = name;
    }

    std::string text_;
    std::string_view openData_; ///< what the last line can still take
};

} // namespace cobaltine::testing
