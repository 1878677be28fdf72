/*
 * Merges the widget, link card, history and surface operations into one object and adds a list of
 * operations that are only names here. Each of those passes its own name, the input and the
 * adapters to store.call and returns what comes back, without looking at the input first. The
 * result is exported twice, under its own name and as operations.
 */
import { type Operation, store } from '#operations/chat/frame'
import { history } from '#operations/chat/history'
import { linkCards } from '#operations/chat/link-cards'
import { surfaces } from '#operations/chat/surfaces'
import { widgets } from '#operations/chat/widgets'
import { eachOf } from '#operations/kit/row'

/** What these do is wholly the affair of the adapter that is called like them. */
const handedOn = eachOf(
  [
    'annotateSelectedMessageTextR9',
    'applyTrackedMessageSuggestionR9',
    'getEditedMessageVersionHistoryR9',
    'renderStructuredDocumentHeadlessR9',
    'buildRenderedReplyTableOfContentsR9',
    'buildAccessibleAttachmentReadingModeR9',
    'buildInteractiveToolPickerR9',
    'buildPreMeetingPreparationBriefR9',
    'buildPostExplanationComprehensionQuizR9',
    'buildThreeTierExplanationR9',
    'suggestRelatedReadingR9',
    'streamResolvedCitationMarkerR9',
    'decideAnswerOrDeclineR9',
    'buildEnsembleAnswerR9',
    'buildUncoveredMorningBriefingR9',
    'explainSelectedMessageOrLinkR9',
    'buildOutlineFirstLongFormResponseR9',
    'buildOutlineFirstWritingModeR9',
    'continueLongOutputAcrossRepliesR9',
    'manageSavedPromptTemplatesR9',
    'manageVersionedPromptLibraryR9',
    'manageVariablePromptTemplatesR9',
    'manageArtifactSidePanelR9',
    'manageArtifactVersionHistoryR9',
    'enforcePerChatTurnCapR9',
    'applyChatRetentionPolicyR9',
    'requestSystemJobNotificationR9',
    'notifyBackgroundWorkOutcomeR9',
    'appendRoundtableDecisionLedgerR9',
    'manageRecurringChatPromptsR9',
  ],
  (name): Operation =>
    (input, adapters) =>
      store.call(adapters, name, input),
)

/**
 * Later spreads win, so a name in handedOn that also stood in widgets, linkCards, history or
 * surfaces would replace that operation by the plain hand-over. Keep the names distinct.
 */
export const ChatCoreR9 = {
  version: '7.0.168-r9-draft',
  ...widgets,
  ...linkCards,
  ...history,
  ...surfaces,
  ...handedOn,
}

export { ChatCoreR9 as operations }
