import { offer, onFirstCall } from '#core/late'
import { hideTyping, showTyping } from '#talk/progress'
import { seenReply } from '#talk/status'
import { sendBackground81 } from '#turn/background'
import { regenWithModel156, showCapBanner156 } from '#turn/model-cap'
import { drainQueuedTurns70 } from '#turn/queued'
import { resumePending57, resumeSoon } from '#turn/resume'
import { retrySend20 } from '#turn/retry'
import { sendSpoken, sendText } from '#turn/send'
import { flushQueue } from '#turn/send-unsent'
import { sendWaiting } from '#turn/send-waiting'
import { keepFiles } from '#turn/sent-files'

const turn = {
  drainQueuedTurns70,
  flushQueue,
  hideTyping,
  keepFiles,
  regenWithModel156,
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
  ...onFirstCall(() => import('#turn/suggestions'), 'maybeSuggest'),
  ...onFirstCall(() => import('#talk/local-image'), 'postLocalImage724'),
  ...onFirstCall(() => import('#turn/push-decisions'), 'pushDecisionsPickup153', 'pushRegisterApproval153'),
  ...onFirstCall(() => import('#turn/panel'), 'sendPanelText78'),
}
type TurnOffers = typeof turn

declare module '#core/late' {
  interface Offers extends TurnOffers {}

  interface Wishes {}
}

offer(turn)
