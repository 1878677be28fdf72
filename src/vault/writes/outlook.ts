/*
 * Supplies the changes for Outlook: the calendar is taken over as it is, and mail has one row for
 * sending. Before a mail goes out, `prepare` fills in a missing subject and then has `findAddress`
 * turn a bare name in `to` into a written address. If it finds none or several, the question to
 * the user is returned and `to` stays as it was. `target` and the `done` sentence read `to`
 * afterwards, so they depend on that step.
 */
import { listOf, recordOf } from '#rules/record'
import { nameOf, peopleIn } from '#rules/records/mails'
import { cut, oneLine, textOf } from '#rules/text'
import { gcal } from '#vault/writes/calendar'
import { thingsNamed } from '#vault/writes/named'
import type { Changes, Write } from '#vault/writes/row'

/** It takes the same as Google's. */
export const outlookCalendar: Changes = gcal

/** Somebody's address, among the contacts and then among those who have written. */
async function findAddress({ values, read }: Write): Promise<string | undefined> {
  const name = textOf(values.to).trim()
  // An empty recipient and one that already holds an address are both left alone, without any
  // lookup.
  if (!name || name.includes('@')) return undefined
  const contacts = await read('searchContacts', { query: name }, 'outlook-contacts')
  const known = listOf(recordOf(contacts.result).records).flatMap((one) => {
    // Contacts without an address are skipped. Quotation marks are taken out of the name because
    // it is put between quotation marks itself and would otherwise end too early.
    const { Name, Email } = recordOf(recordOf(one).fields)
    return Email ? `"${textOf(Name).replaceAll('"', '')}" <${textOf(Email)}>` : []
  })
  // Mails are searched only if no contact with an address turned up, so a contact goes before a
  // sender.
  const mails = known.length > 0 ? null : await read('searchMessages', { q: name })
  const senders = listOf(recordOf(mails?.result).messages).map((mail) => textOf(recordOf(mail).from))
  const people = [...known, ...senders].flatMap((written) =>
    // The address tells a name too.
    peopleIn(written).map(({ address }) => ({ id: address.toLowerCase(), name: written })),
  )
  const found = thingsNamed(people, name)
  // The ids are lower-cased addresses, so one person found in several mails, with different
  // capitals, counts once and raises no question.
  const addresses = [...new Set(found.map(({ id }) => id))]
  if (addresses.length === 0) return `I have no address for ${name} — what is it?`
  if (addresses.length > 1) return `Which address of ${name} do you mean: ${addresses.slice(0, 5).join(' or ')}?`
  // Puts in the whole written form, name and address, which lets `target` and `done` show the name
  // too.
  values.to = found[0]!.name
  return undefined
}

export const outlookMail: Changes = {
  rows: {
    send: {
      name: 'Send a mail',
      proof: { kind: 'said' },
      done: ({ values }) => `Sent to ${peopleIn(textOf(values.to)).map(nameOf).join(', ')}.`,
    },
  },
  prepare(write) {
    const { values } = write
    // The lookbehind splits after the mark and keeps it: "See you at noon. Bring the map." gives
    // "See you at noon.", and the next line drops the full stop. A question mark stays. A subject
    // that was given is not replaced.
    const [sentence = ''] = textOf(values.body).split(/(?<=[.?!。？！\n])/)
    values.subject ||= oneLine(cut(sentence, 60)).replace(/\.$/, '')
    return findAddress(write)
  },
  target: ({ values }) =>
    peopleIn(textOf(values.to))
      .map(({ name, address }) => (name ? `${name} (${address})` : address))
      .join(', '),
  unsaid: () => ['to'],
  place: () => ({}),
}
