#pragma once

#include "engine/view/TerminalRenderView.h"
#include "tools/vt/ViewStage.h"

#include <QJsonObject>
#include <memory>
#include <vector>

namespace vt {

/// A host in small: it keeps the rows of a stage's terminal in lines of its own, and a `TerminalRenderView`
/// shows them.
///
/// Not carried over are matches of a search, selections that are blocks or end just before the last column,
/// text directions that a program sets, and lines beyond the screen.
class ExternalHost final : public cobaltine::TerminalExternalFrameSource {
  public:
    /// Makes an application without a display, at this scale. Qt allows one, and one scale, in a process.
    static void prepareApplication(double scale);

    /// The view needs an application.
    ExternalHost(ViewStage& stage, bool hasFocus);
    ~ExternalHost() override;

    /// Takes over what the last step changed, and shows it.
    void follow();
    /// What the view shows, up to the edge of the last cell.
    platform::Bitmap shown() { return shownBy(view); }

    /// Lets the GPU draw the view, and the painter another one beside it. Stops with a message when there is
    /// no device.
    void useGpu();
    /// How far the one is from the other.
    QJsonObject comparison();

    /// Starts over with an empty store.
    void exchangeStore();

    cobaltine::TerminalRenderView view;

  private:
    void withCurrentFrame(const Taker& take) override;
    void prepare(cobaltine::TerminalRenderView& shown);
    void followSettings(cobaltine::TerminalRenderView& shown) const;
    platform::Bitmap shownBy(cobaltine::TerminalRenderView& shown) const;
    void write(const cobaltine::RenderSnapshotRow& row);

    ViewStage& stage_;
    const std::shared_ptr<cobaltine::TerminalExternalFrameSource> source_; ///< the host itself
    std::unique_ptr<cobaltine::TerminalRowStore> store_;
    std::vector<std::unique_ptr<cobaltine::BufferLine>> lines_; ///< one for each row of the screen
    cobaltine::TerminalExternalFrame frame_;

    // While the GPU draws the view
    std::shared_ptr<cobaltine::FrameRenderer> renderer_;
    std::unique_ptr<cobaltine::TerminalRenderView> painted_;
};

} // namespace vt
