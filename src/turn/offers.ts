import { offer, onFirstCall } from '#core/late'
import { hideTyping, showTyping } from '#talk/progress'
import { seenReply } from '#talk/status'
import { showCapBanner156 } from '#turn/expensive-models'
import { keepFiles } from '#turn/keep-sent-files'
import { drainQueuedTurns70 } from '#turn/next-waiting-turn'
import { resumePending57, resumeSoon } from '#turn/resume-after-reload'
import { sendSpoken, sendText } from '#turn/send'
import { retrySend20 } from '#turn/send-again'
import { sendBackground81 } from '#turn/send-to-other-chat'
import { flushQueue } from '#turn/send-unsent'
import { sendWaiting } from '#turn/send-what-waited'

const turn = {
  drainQueuedTurns70,
  flushQueue,
  hideTyping,
  keepFiles,
  resumePending57,
  resumeSoon,
  retrySend20,
  seenReply,
  sendBackground81,
  sendSpoken,
  sendText,
  sendWaiting,
  showCapBanner156,
  showTyping,
  ...onFirstCall(() => import('#turn/after-access'), 'goOnWithAccess'),
  ...onFirstCall(() => import('#turn/answer-in-background'), 'askInBackground'),
  ...onFirstCall(() => import('#turn/suggestions'), 'maybeSuggest'),
  ...onFirstCall(() => import('#talk/local-image'), 'postLocalImage724'),
  ...onFirstCall(() => import('#turn/answers-to-notifications'), 'pushDecisionsPickup153', 'pushRegisterApproval153'),
  ...onFirstCall(() => import('#turn/data-in-texts'), 'otherOnPage'),
  ...onFirstCall(() => import('#turn/from-extension'), 'sendPanelText78'),
  ...onFirstCall(() => import('#turn/beside-answer'), 'besideAnswer', 'lookAtAnswer'),
}
type TurnOffers = typeof turn

declare module '#core/late' {
  interface Offers extends TurnOffers {}

  interface Wishes {}
}

offer(turn)
