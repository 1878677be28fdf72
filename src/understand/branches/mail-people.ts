import { askOnce74 } from '#chats/ask-once'
import { connAccounts74 } from '#connectors/accounts'
import { connectorCall } from '#connectors/ask-service'
import { permissionValue } from '#connectors/may-do'
import { gcontacts } from '#connectors/operations/gcontacts'
import { connectorRecord, connState76 } from '#connectors/records'
import { deviceDataRead150 } from '#core/device-data'
import type { Chat } from '#core/records'
import { nameKnownFor } from '#memory/known-as'
import { folded } from '#rules/asks/order-words'
import { type Contact, normDeviceData150, withAnswer } from '#rules/records/device-data'
import { nameOf, type Person, peopleIn } from '#rules/records/mails'
import { listedMails, readingValue, searchAllOnce125 } from '#understand/branches/mail-search'
import { understandSays } from '#understand/says'

/** Somebody's address; a name for which there is none; or nothing, when the user was asked and has left it open. */
export type Addressee = Person | { unknown: string } | null

const mostOffered = 5
const oneself = /^(?:me|myself|mich|mir|mich selbst|mir selbst|mi|mí|yo|moi|我|我自己)$/i
const machines = /^(?:no-?reply|do-?not-?reply|notifications?|mailer-daemon|bounces?)\b/i

/** People are named as one speaks of them: "Anna", "my sister Anna Lee", or by their address. */
export async function addresseeOf(chat: Chat, named: string): Promise<Addressee> {
  const [typed] = peopleIn(named)
  if (typed) return typed
  if (oneself.test(named)) {
    const accounts = await connAccounts74('gmail')
    const own = accounts.find((account) => account.default) ?? accounts[0]
    return own ? { name: '', address: own.email } : { unknown: named }
  }
  const own = await peopleCalled(chat, named)
  const name = own.length === 0 ? nameKnownFor(named) : ''
  const found = name ? await peopleCalled(chat, name) : own
  if (found.length < 2) return found[0] ?? { unknown: named }
  const offered = found.slice(0, mostOffered)
  const buttons = offered.map((person, place) => ({
    id: String(place),
    label: [person.name, person.address].filter(Boolean).join(' · '),
  }))
  const answer = await askOnce74(chat, {
    kind: 'gmail-recipient',
    text: understandSays(chat)('mail.whichAddress', { who: named }),
    buttons,
  })
  return offered[Number(answer ?? Number.NaN)] ?? null
}

/** First whoever is kept on this device, then the contacts at Google, then whom mails were exchanged with. */
async function peopleCalled(chat: Chat, named: string): Promise<Person[]> {
  const isMeant = (person: Person) => isCalled(person, named)
  const kept = deviceDataRead150('gcontacts', 'searchContacts', { query: named })
  const onDevice = kept.hit ? [kept.data].flat().flatMap((entry) => ('emails' in entry ? peopleOf(entry) : [])) : []
  const known = unique(onDevice.filter(isMeant))
  if (known.length > 0) return known
  const contacts = unique((await contactsCalled(named)).filter(isMeant))
  if (contacts.length > 0) return contacts
  // Whoever doesn't want their mail looked through just like that is asked for the address, unless the chat shows it.
  if (readingValue() !== 'allow') {
    const shown = listedMails(chat).flat()
    return unique(shown.flatMap(({ from }) => peopleIn(from)).filter(isMeant))
  }
  const words = named.replace(/["(){}:]/g, ' ').trim()
  const mails = await searchAllOnce125(`{from:(${words}) to:(${words})}`)
  const written = mails.ok ? mails.messages.flatMap(({ from, to, cc }) => [from, to, cc].flatMap(peopleIn)) : []
  return unique(written.filter((person) => isMeant(person) && !machines.test(person.address)))
}

async function contactsCalled(query: string): Promise<Person[]> {
  const [, permission] = gcontacts.ops.searchContacts
  const isAllowed = permissionValue(connectorRecord('gcontacts'), permission) === 'allow'
  if (connState76('gcontacts') !== 'connected' || !isAllowed) return []
  const { ok, result } = await connectorCall('gcontacts', 'searchContacts', { query })
  const read = ok ? withAnswer(normDeviceData150(null), 'gcontacts', 'listConnections', {}, result, 0) : null
  return (read?.contacts ?? []).flatMap(peopleOf)
}

const peopleOf = ({ name, emails }: Contact): Person[] => emails.map((address) => ({ name, address }))

/** All words of the name are there as such: "Anna" is not Johanna. */
export function isCalled(person: Person, named: string): boolean {
  const words = (text: string) =>
    folded(text)
      .split(/[^\p{L}\p{N}]+/u)
      .filter(Boolean)
  const own = words(`${person.name} ${person.address.split('@')[0]}`)
  const asked = words(named)
  const isUnspaced = /\p{Script=Han}/u.test(named)
  return asked.length > 0 && (isUnspaced ? nameOf(person).includes(named) : asked.every((word) => own.includes(word)))
}

/** The one met most often first, each address once. */
function unique(people: readonly Person[]): Person[] {
  const found = new Map<string, { person: Person; times: number }>()
  for (const person of people) {
    const key = person.address.toLowerCase()
    const before = found.get(key)
    found.set(key, { person: before?.person.name ? before.person : person, times: (before?.times ?? 0) + 1 })
  }
  return [...found.values()].sort((one, other) => other.times - one.times).map(({ person }) => person)
}
