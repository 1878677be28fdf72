import type { WriteWish } from '#connectors/changes/row'
import type { MailWish } from '#connectors/mail-wish'
import { literal } from '#rules/language/literal'
import type { Mail } from '#rules/records/mails'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { changeService } from '#understand/branches/change-at-service'
import { mailSpokenOf } from '#understand/branches/mail-answered'
import { withItsFiles } from '#understand/branches/mail-files'
import { answerTo, mailInOutlook, searchOutlook } from '#understand/branches/mail-outlook'
import { wholeText } from '#understand/branches/mail-text'
import { understandSays } from '#understand/says'

/** It goes out from there, in the talk that it answers. */
export async function sendByOutlook(asked: Asked, wish: MailWish, source?: Mail): Promise<Dispatch> {
  const { message, cc, bcc, subject, body } = wish
  // “Here is the list” alone would leave Ben looking for it.
  const whole = await withItsFiles(asked, wish)
  if (!whole) return { handled: true }
  const files = (whole.files ?? []).map(literal)
  if (files.length > 0) return say(asked.chat, understandSays(asked.chat)('mail.byHand', { names: files }))
  const spokenOf = source || wish.action !== 'reply' ? undefined : await mailSpokenOf(asked.chat, wish)
  if (spokenOf && 'handled' in spokenOf) return spokenOf
  const [read] = spokenOf ? await mailInOutlook(spokenOf) : []
  const named = [wish.to ?? []].flat().join(', ') || message
  const found =
    source ?? read ?? (wish.action === 'reply' && named ? (await searchOutlook(named, asked.background))[0] : undefined)
  const write: WriteWish = found
    ? await answering(asked, wish, found)
    : { service: 'outlook-mail', op: 'send', args: { to: named, cc, bcc, subject, body } }
  return changeService({ ...asked, understanding: { ...asked.understanding, write } })
}

/** To whom it goes, and whether they get to see what is answered, is settled before it is sent. */
async function answering({ chat }: Asked, { cc, bcc, body }: MailWish, found: Mail): Promise<WriteWish> {
  // A search gives only its beginning.
  const [whole = found] = found.body ? [found] : await mailInOutlook(found)
  return {
    ...{ service: 'outlook-mail', op: 'send' },
    args: { to: found.from, subject: answerTo(found.subject), cc, bcc, body, replyTo: found.messageId },
    answered: { label: understandSays(chat)('mail.answered'), value: wholeText(whole) },
  }
}
