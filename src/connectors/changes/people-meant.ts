import { noteAddressed, whoIsMeant } from '#connectors/addressed-last'
import type { Write } from '#connectors/changes/row'
import { late } from '#core/late'
import { recordOf } from '#rules/record'
import { namesIn, type Person } from '#rules/records/mails'
import { textOf } from '#rules/text'

/**
 * The addresses of those who are named, as the user knows them: whoever writes to them chooses their name, and may have chosen that of a
 * friend. Else what ends the matter.
 */
export async function peopleMeant({ chat, words, values }: Write, named: unknown): Promise<Person[] | string> {
  const names = [named].flat().flatMap((one) => {
    const { email, name } = recordOf(one)
    return namesIn(textOf(email ?? name ?? one))
  })
  const meant = await Promise.all(names.map((name) => whoIsMeant(chat, name)))
  const people: Person[] = []
  for (const name of meant.flat()) {
    const person = await late.addresseeOf?.(chat, name)
    if (!person) return words('write.notDone')
    if ('unknown' in person) return words('event.noAddress', { name })
    people.push(person)
    if (person.isNew) values.newAddresses = [...newAddresses(values), person.address]
  }
  noteAddressed(chat, people)
  return people
}

const newAddresses = ({ newAddresses = [] }: Write['values']) => newAddresses as string[]

/** Where the user has never written before. */
export const newAmong = ({ values, words }: Write): string => {
  const all = newAddresses(values)
  return all.length > 0 ? words('newAddress', { who: [...new Set(all)].join(', ') }) : ''
}
