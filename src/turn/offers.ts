/*
 * Gathers what the turn code gives to the rest of the program into one object and hands it to
 * offer as the module loads. Functions imported at the top are there at once; those behind
 * onFirstCall sit in modules reached through a dynamic import. The type of the object is merged
 * into Offers, so a function added to it is known to the types as well.
 */
import { offer, onFirstCall } from '#core/late'
import { hideTyping, showTyping } from '#talk/progress'
import { seenReply } from '#talk/status'
import { showCapBanner156 } from '#turn/expensive-models'
import { keepFiles } from '#turn/keep-sent-files'
import { drainQueuedTurns70 } from '#turn/sending/next-waiting-turn'
import { resumePending57, resumeSoon } from '#turn/sending/resume-after-reload'
import { sendSpoken, sendText } from '#turn/sending/send'
import { retrySend20 } from '#turn/sending/send-again'
import { sendBackground81 } from '#turn/sending/send-to-other-chat'
import { flushQueue } from '#turn/sending/send-unsent'
import { sendWaiting } from '#turn/sending/send-what-waited'

/**
 * The strings given to onFirstCall are export names of the module beside them. Spread in last,
 * such a name would replace an equal one above it.
 */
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
  ...onFirstCall(() => import('#turn/sending/after-access'), 'goOnWithAccess'),
  ...onFirstCall(() => import('#turn/sending/answer-in-background'), 'askInBackground'),
  ...onFirstCall(() => import('#turn/suggestions'), 'maybeSuggest'),
  ...onFirstCall(() => import('#talk/local-image'), 'postLocalImage724'),
  ...onFirstCall(
    () => import('#turn/sending/answers-to-notifications'),
    'pushDecisionsPickup153',
    'pushRegisterApproval153',
  ),
  ...onFirstCall(() => import('#turn/others/data-in-texts'), 'otherOnPage'),
  ...onFirstCall(() => import('#turn/others/keep-later'), 'keepShown'),
  ...onFirstCall(() => import('#turn/sending/from-extension'), 'sendPanelText78'),
  ...onFirstCall(() => import('#turn/orders/beside-answer'), 'besideAnswer', 'lookAtAnswer'),
}
type TurnOffers = typeof turn

declare module '#core/late' {
  // An interface can extend a named type but not a bare typeof, hence the alias.
  interface Offers extends TurnOffers {}

  interface Wishes {}
}

offer(turn)
