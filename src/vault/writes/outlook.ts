import { listOf, recordOf } from '#rules/record'
import { nameOf, peopleIn } from '#rules/records/mails'
import { cut, oneLine, textOf } from '#rules/text'
import { gcal } from '#vault/writes/calendar'
import type { Changes, Write } from '#vault/writes/row'

/** It takes the same as Google's. */
export const outlookCalendar: Changes = gcal

/** Somebody's address, among the contacts and then among those who have written. */
async function findAddress({ values, read }: Write): Promise<string | undefined> {
  const name = textOf(values.to).trim()
  if (!name || name.includes('@')) return undefined
  const contacts = await read('searchContacts', { query: name }, 'outlook-contacts')
  const known = listOf(recordOf(contacts.result).records).flatMap((one) => {
    const { Name, Email } = recordOf(recordOf(one).fields)
    return Email ? `"${textOf(Name).replaceAll('"', '')}" <${textOf(Email)}>` : []
  })
  const mails = known.length > 0 ? null : await read('searchMessages', { q: name })
  const senders = listOf(recordOf(mails?.result).messages).map((mail) => textOf(recordOf(mail).from))
  const found = [...known, ...senders].filter((one) => one.toLowerCase().includes(name.toLowerCase()))
  const addresses = [...new Set(found.flatMap(peopleIn).map(({ address }) => address.toLowerCase()))]
  const [address, ...others] = addresses
  if (!address) return `I have no address for ${name} — what is it?`
  if (others.length > 0) return `Which address of ${name} do you mean: ${addresses.slice(0, 5).join(' or ')}?`
  values.to = found[0]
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
