import { gcal } from '#connectors/changes/calendar'
import { addressInOutlook } from '#connectors/changes/outlook-people'
import type { Changes, Write } from '#connectors/changes/row'
import { subjectFor } from '#connectors/mail-wish'
import { nameOf, peopleIn } from '#rules/records/mails'
import { textOf } from '#rules/text'

/** It takes the same as Google's. */
export const outlookCalendar: Changes = gcal

async function findAddress({ values, read }: Write): Promise<string | undefined> {
  const name = textOf(values.to).trim()
  if (!name || name.includes('@')) return undefined
  const found = await addressInOutlook(name, read)
  if (typeof found === 'string') return found
  values.to = found.written
  return undefined
}
export const outlookMail: Changes = {
  rows: {
    send: {
      name: 'Send a mail',
      proof: { kind: 'said' },
      lookFor: { op: 'searchMessages', field: 'subject', value: 'subject', since: 'at' },
      done: ({ values }) => `Sent to ${peopleIn(textOf(values.to)).map(nameOf).join(', ')}.`,
    },
  },
  prepare(write) {
    const { values, chat } = write
    // Clocks differ.
    write.before = Date.now() - 60_000
    values.subject = subjectFor(textOf(values.body), chat, textOf(values.subject))
    return findAddress(write)
  },
  target: ({ values }) =>
    peopleIn(textOf(values.to))
      .map(({ name, address }) => (name ? `${name} (${address})` : address))
      .join(', '),
  unsaid: () => ['to', 'replyTo'],
  place: () => ({ q: 'in:sent' }),
}
