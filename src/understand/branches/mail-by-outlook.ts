import type { WriteWish } from '#connectors/changes/row'
import type { MailWish } from '#connectors/mail-wish'
import { isSame, type Mail, peopleIn } from '#rules/records/mails'
import type { Asked } from '#talk/given-to-branches'
import type { Dispatch } from '#talk/turn-record'
import { changeService } from '#understand/branches/change-at-service'
import { answerTo, mailInOutlook, searchOutlook } from '#understand/branches/mail-outlook'
import { addressMeant } from '#understand/branches/mail-people'
import { wholeText } from '#understand/branches/mail-text'
import { understandSays } from '#understand/says'

/** It goes out from there, in the talk that it answers. */
export async function sendByOutlook(asked: Asked, wish: MailWish, source?: Mail): Promise<Dispatch> {
  const { message, cc, bcc, subject, body } = wish
  const named = [wish.to ?? []].flat().join(', ') || message
  const found =
    source ?? (wish.action === 'reply' && named ? (await searchOutlook(named, asked.background))[0] : undefined)
  const write: WriteWish | null = found
    ? await answering(asked, wish, found)
    : { service: 'outlook-mail', op: 'send', args: { to: named, cc, bcc, subject, body } }
  return write ? changeService({ ...asked, understanding: { ...asked.understanding, write } }) : { handled: true }
}

/** Null once the user has left open to which address it goes. */
async function answering({ chat }: Asked, { cc, bcc, body }: MailWish, found: Mail): Promise<WriteWish | null> {
  const [sender] = peopleIn(found.from)
  const person = sender && (await addressMeant(chat, sender, [], true))
  if (person === null) return null
  const isSender = !sender || !person || isSame(sender, person)
  const to = isSender ? found.from : `"${person.name.replaceAll('"', '')}" <${person.address}>`
  // Microsoft puts the mail that is answered below it, which is for nobody who wasn't in that talk.
  const isBetweenThem = isSender && [cc ?? [], bcc ?? []].flat().every((name) => !name)
  const args = { to, subject: answerTo(found.subject), cc, bcc, body }
  // A search gives only its beginning.
  const [whole = found] = found.body ? [found] : await mailInOutlook(found)
  return {
    ...{ service: 'outlook-mail', op: 'send', args: isBetweenThem ? { ...args, replyTo: found.messageId } : args },
    answered: { label: understandSays(chat)('mail.answered'), value: wholeText(whole) },
  }
}
