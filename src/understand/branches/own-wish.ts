import { markAs, markPasted } from '#chats/others-words'
import { sentencesOf } from '#rules/answers/deed-claims'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { withoutAddresses } from '#rules/pages/urls'
import type { Asked } from '#talk/given-to-branches'
import { findMessage } from '#talk/send-label'
import { isSure } from '#understand/branches/which-record'
import { isOfPaste } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { isQuestion } from '#wishes/answers'
import { firstOf, is, said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Deed } from '#wishes/wish'

/**
 * "Your account is locked. Log in at …": what was pasted alone may be anybody's wish, so nothing is done on a site for it before a yes, nor again and again. The address of
 * a restaurant with its number wants nothing, and a mere question only has somebody look.
 */
export async function isOwnWish(asked: Asked, url = '', isOrder = isToldAsOrder(asked.text)): Promise<boolean> {
  if (!isOfPaste(asked)) return true
  const { chat, text, generation } = asked
  if (!isOrder) return isQuestion(text) && sentencesOf(withoutAddresses(text)).length === 1
  const message = findMessage(chat, generation.messageId20)!
  // Whoever loads the page anew is asked again, and a model that answers does nothing for it.
  markPasted(chat, message, [message.content])
  const says = understandSays(asked.said)
  const question = url ? says('pasted.onSite', { host: lvHost102(lvNormUrl102(url)) }) : says('pasted.change')
  const isOwn = await isSure(chat, 'pasted-order', question, says('pasted.do'), says('no'))
  // The wish is theirs from now on. Whose account it names, they know as little as before.
  if (isOwn) markAs(message, { reported: [message.content] })
  return isOwn
}

/** "Delete the reminder to take the pills": what it only adds, the user sees there. Nothing that is theirs goes or becomes another one for a paste unasked. */
export async function mayChange(
  { chat, generation }: Pick<Asked, 'chat' | 'generation'>,
  deed: Deed,
): Promise<boolean> {
  const verb = firstOf(said(deed.text).pieces, 'please', 'could', 'and')
  const isChange =
    is(verb, 'take', 'wipe', 'mend', 'repair', 'rename', 'stop', 'skip') || (is(verb, 'move') && !is(verb, 'put'))
  if (deed.changes !== 'at once' || !isChange || !isOfPaste({ chat, generation })) return true
  const says = understandSays(chat)
  return isSure(chat, 'pasted-change', says('pasted.change'), says('pasted.do'), says('no'))
}
