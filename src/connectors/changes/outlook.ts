import { warnOfOthersData } from '#connectors/accounts-of-others'
import { gcal } from '#connectors/changes/calendar'
import { newAmong, peopleMeant } from '#connectors/changes/people-meant'
import type { Changes, Write } from '#connectors/changes/row'
import { subjectFor } from '#connectors/mail-wish'
import { addressed, isSame, nameOf, type Person, peopleIn, withAddress } from '#rules/records/mails'
import { textOf } from '#rules/text'

/** It takes the same as Google's. */
export const outlookCalendar: Changes = gcal

/** Whom it goes to is settled here, and who else gets to read the mail that it answers. */
async function findPeople(write: Write): Promise<string | undefined> {
  const { values } = write
  const answered = peopleIn(textOf(values.to))
  const all: Person[] = []
  for (const field of ['to', 'cc', 'bcc']) {
    const people = await peopleMeant(write, values[field])
    if (typeof people === 'string') return people
    all.push(...people)
    values[field] = addressed(people)
  }
  // Microsoft puts the mail that is answered below it, which is for nobody who wasn't in that talk.
  const isBetweenThem = all.every((person) => answered.some((one) => isSame(one, person)))
  if (!isBetweenThem) delete values.replyTo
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
    return findPeople(write)
  },
  target: ({ values }) => peopleIn(textOf(values.to)).map(withAddress).join(', '),
  aside: (write) => {
    const { to, cc, bcc, body } = write.values
    const all = [to, cc, bcc].flatMap((people) => peopleIn(textOf(people)).map(({ address }) => address))
    return [newAmong(write), warnOfOthersData(write.chat, textOf(body), all)].filter(Boolean).join('\n\n')
  },
  unsaid: () => ['to', 'replyTo'],
  place: () => ({ q: 'in:sent' }),
}
