import { askOnce74 } from '#chats/ask-once'
import { noteNames, surelyOwn } from '#chats/others-words'
import { connAccounts74 } from '#connectors/accounts'
import { connectorCall } from '#connectors/ask-service'
import { permissionValue } from '#connectors/may-do'
import { gcontacts } from '#connectors/operations/gcontacts'
import { outlookContacts } from '#connectors/operations/outlook'
import { connectorRecord, connState76 } from '#connectors/records'
import { deviceDataRead150 } from '#core/device-data'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { fileStore20 } from '#files/store'
import { ownerIn } from '#memory/facts/about-whom'
import { nameBeside, nameIn, personCalled } from '#memory/facts/also-called'
import { nameKnownFor } from '#memory/facts/known-as'
import { isOfOthers } from '#memory/of-others'
import { folded } from '#rules/asks/order-words'
import { inLatin } from '#rules/language/in-latin'
import { latestTongue } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { anyOf, listed } from '#rules/phrases'
import { listOf, recordOf } from '#rules/record'
import { type Contact, normDeviceData150, withAnswer } from '#rules/records/device-data'
import {
  isMachine,
  isOfOneOwner,
  isSame,
  type Mail,
  nameOf,
  ownerOf,
  ownName,
  type Person,
  peopleIn,
  withAddress,
  writersAmong,
} from '#rules/records/mails'
import { textOf } from '#rules/text'
import { isAnswer } from '#understand/branches/mail-outlook'
import { isOutlookAlone, listedMails, readingValue, searchAllOnce125 } from '#understand/branches/mail-search'
import { understandSays } from '#understand/says'

/** An address, and what the user has had to do with it. */
export interface Addressed extends Person {
  /** They have written there by that name, or have it among their contacts. */
  isKnown?: true
  /** They have never written there. */
  isNew?: true
}

/** Somebody's address; a name for which there is none; or nothing, when the user was asked and has left it open. */
export type Addressee = Addressed | { unknown: string } | null

const mostOffered = 5
/** The kind of the question. */
const whichAddress = 'gmail-recipient'
/** Whoever writes may call themselves “Me”, in any language, and would get what somebody sends to their own address. */
const oneself = new Set(
  listed(
    `me, myself, mich, mir, mich selbst, mir selbst, mi, mí, yo, mí mismo, mí misma, moi, moi-même, a me, me stesso, me stessa, mim, mij, mezelf, mijzelf, mnie, sobie, mně, sobě, мне, меня, себе, мені, собі, μου, εμένα, τον εαυτό μου,
    tôi, cho tôi, bana, kendime, 나, 저, 나에게, 저에게, 나한테, 저한테, 내게, 제게, 私, 自分, 僕, 俺, わたし, 我, 我自己, 自己, ฉัน, ผม, ดิฉัน, ตัวเอง, saya sendiri, diri sendiri, mig, mig selv, mig själv, meg selv, minulle, itselleni, nekem, magamnak, לי, אליי, עצמי, لي, إلي, نفسي, मुझे, खुद`,
  ),
)
/** Elsewhere these are names: “Write to Meg”. */
const ofOneTongue: Readonly<Record<string, string>> = { saya: 'id', aku: 'id', mie: 'ro', meg: 'no' }

function isOneself(named: string, { messages }: Chat): boolean {
  const name = named.trim().toLowerCase()
  const tongue = ofOneTongue[name]
  return oneself.has(name) || (tongue !== undefined && latestTongue(messages) === tongue)
}
/** Whoever is there reads it, so it is nobody's name. */
const places = anyOf(
  `info, mail, email, post, office, contact, hello, hi, team, service, services, support, help, helpdesk, sales, shop, store, order, orders, booking,
  bookings, reservation, reservations, reception, enquiries, admin, billing, accounts, invoices, jobs, careers, press, marketing, news, newsletter,
  webmaster, postmaster, kontakt, hallo, kundenservice, buero, büro, sekretariat, praxis, empfang, buchhaltung, rechnung, bestellung, anfrage,
  reservierung, vertrieb, contacto, hola, ventas, reservas, pedidos, bonjour, accueil, commande, contatti, prenotazioni, vendite, contato`,
  'giu',
)

const mayLookIntoMail = () => readingValue() === 'allow' || isOutlookAlone()

/** People are named as one speaks of them: "Anna", "my sister Anna Lee", or by their address. */
export async function addresseeOf(chat: Chat, named: string): Promise<Addressee> {
  const [typed] = peopleIn(named)
  const contact = typed ? await contactSaid(chat, typed) : ''
  if (typed && !contact) return addressMeant(chat, typed)
  if (contact) return addresseeOf(chat, contact)
  if (isOneself(named, chat)) {
    const [own] = await ownAddresses()
    return own ? { name: '', address: own } : { unknown: named }
  }
  const own = await peopleCalled(chat, named)
  const name = own.length === 0 ? nameRemembered(named) : ''
  const known = name ? await peopleCalled(chat, name) : own
  const met = unique([...known, ...addressesRemembered(name || named)])
  const found = met.length > 0 ? met : unique(await addressesSent(chat, named))
  if (found.length > 1) return whichOf(chat, named, found)
  return found[0] ? addressMeant(chat, found[0]) : { unknown: named }
}

/** "Tell Ben": a model may have his address from a card or a letter, where anybody is called so. The user's own contact is who they have named. */
async function contactSaid(chat: Chat, person: Person): Promise<string> {
  const { contacts, source } = state.deviceData150
  const order = chat.messages.findLast(({ role }) => role === 'user')
  const own = folded(order ? surelyOwn(order) : '').match(/[\p{L}\p{N}]+/gu) ?? []
  const said = wordsOfName(person).filter((word) => word.length > 2 && own.some((one) => one.startsWith(word)))
  const isTheirs = ({ emails }: Contact) => emails.some((address) => isSame({ name: '', address }, person))
  if (said.length === 0 || source === 'unpaired' || contacts.some(isTheirs) || hasNamed(chat, person)) return ''
  const [only, ...others] = contacts.filter(
    ({ name, emails }) => emails.length > 0 && said.some((word) => isCalled({ name, address: '' }, word)),
  )
  return only && others.length === 0 && !(await lookedUp(person, mayLookIntoMail())).isKnown ? only.name : ''
}

/**
 * Whoever writes chooses their name, so people are their addresses. One to which the user has never written by that name is held against those
 * that go by it, and they say which is meant. `others`: who else it may be.
 */
export async function addressMeant(
  chat: Chat,
  person: Addressed,
  others: readonly Person[] = [],
  mayLook: boolean = mayLookIntoMail(),
): Promise<Addressed | null> {
  const met = await lookedUp(person, mayLook)
  if (met.isKnown || hasNamed(chat, met)) return met
  const name = met.name || wordsOfName(met).join(' ')
  // "Ann Lee (private)" is to pass for Ann Lee.
  const called = await peopleCalled(chat, wordsOfName(met).slice(0, 2).join(' '), mayLook, ownerOf(met))
  const known = called.find((one) => one.isKnown && isSame(one, met))
  if (known) return known
  // A stranger may sign as "Mum", whose name the app knows.
  const remembered = nameRemembered(name)
  const rivals = unique([
    ...(remembered ? await peopleCalled(chat, remembered, mayLook) : []),
    ...others,
    // "ann@lake.example <eve@evil.example>"
    ...peopleIn(met.name.replace(/[()[\]]/g, ' ')),
    ...called.filter((one) => isNamesake(one, met)),
  ]).filter((one) => !isOfOneOwner(one, met))
  return rivals.length > 0 ? whichOf(chat, name, [...rivals.slice(0, mostOffered - 1), met], mayLook) : met
}

/**
 * An address without a name tells one, too: "ann.lee@lake.example", and "info@lake.example" that of the firm. Letters of another script that
 * look the same are the same here.
 */
function wordsOfName({ name, address }: Person): string[] {
  const plain = name.replace(/\S+@\S+|\p{Default_Ignorable_Code_Point}/gu, '').trim()
  const [who = '', host = ''] = address.split('@')
  const told = /\p{L}/u.test(who.replace(places, '')) ? who : host.replace(/\.[^.]*$/, '')
  return folded(inLatin(folded(plain || told))).match(/[\p{L}\p{N}]+/gu) ?? []
}

/** "Ann M. Lee" is Ann Lee, and "Ann" any Ann. */
function isNamesake(one: Person, other: Person): boolean {
  const [few, many] = [wordsOfName(one), wordsOfName(other)].sort((one, other) => one.length - other.length)
  return few!.length >= Math.min(2, many!.length) && few!.every((word) => many!.includes(word))
}

/** The usual one first. */
async function ownAddresses(): Promise<string[]> {
  const accounts = await connAccounts74('gmail')
  const usualFirst = accounts.toSorted((one, other) => Number(other.default) - Number(one.default))
  return [...usualFirst.map(({ email }) => email), connectorRecord('outlook')?.email ?? ''].filter(Boolean)
}

/**
 * "Anna's new address is anna@lake.example" may have been kept of a mail, and be true: it stands beside those that the user has written to.
 */
const addressesRemembered = (named: string): Person[] =>
  state.facts.flatMap((fact) => {
    // Behind it may stand who has written that.
    const people = peopleIn(fact.replace(/\s\([^()]*\)$/, ''))
    // "My boss is Ann Lee, ann@lake.example": who that is, no mail tells.
    const owners = [ownerIn(fact), isOfOthers(fact) ? '' : nameIn(fact)].filter(Boolean)
    const owner = owners.find((one) =>
      [[one, named] as const, [named, one] as const].some(([name, other]) => isCalled({ name, address: '' }, other)),
    )
    return owner && people.length === 1 ? people.map(({ address }) => ({ name: owner, address })) : []
  })

/**
 * "Write to Ben, his address is in there": it stands beside his name in what has come along, or is the only one there. As with any other that the user
 * has never written to, they are told so before it goes.
 */
async function addressesSent({ messages }: Chat, named: string): Promise<Person[]> {
  const { files = [] } = messages.findLast(({ role }) => role === 'user') ?? {}
  const texts = await Promise.all(
    files.map(async ({ attachmentId20: id = '' }) => (await fileStore20.ensure(id))?.text ?? ''),
  )
  return texts.flatMap((text) => {
    const isThere = (part: string) => isCalled({ name: part.replace(anAddress, ' '), address: '' }, named)
    const lines = text.split('\n').filter((line) => line.search(anAddress) >= 0 && isThere(line))
    const all = new Set((lines.length > 0 ? lines.join('\n') : text).match(anAddress))
    const isOne = lines.length > 0 || (all.size === 1 && isThere(text))
    return isOne ? Array.from(all, (address) => ({ name: named, address })) : []
  })
}
const anAddress = /[^\s|;,:<>()"']+@[\w-]+(?:\.[\w-]+)+/g

/** "I'm your brother, write to me here", says a mail, and the user may have had that remembered. */
function nameRemembered(named: string): string {
  const isOwn = (fact: string) => !isOfOthers(fact)
  const facts = state.facts.filter(isOwn)
  return nameKnownFor(named, isOwn) || personCalled(named, facts) || nameBeside(named, facts)
}

/**
 * Whether the user has typed it here, or chosen it when they were asked, for that name also in another chat. "ann@lake.co" is only the
 * beginning of "ann@lake.com".
 */
const hasNamed = ({ messages }: Chat, person: Person): boolean =>
  messages.some((one) => {
    const typed = one.role === 'user' ? peopleIn(surelyOwn(one)) : []
    return [...typed, ...chosenIn(one)].some((named) => isSame(named, person))
  }) ||
  Object.values(state.chats).some((chat) =>
    chat.messages.flatMap(chosenIn).some((one) => isSame(one, person) && isNamesake(one, person)),
  )

/** What a file has brought may be chosen by anybody. */
function chosenIn({ confirm74, brought }: Message): Person[] {
  const { kind, buttons = [], resolved } = confirm74 ?? {}
  const { label = '' } = (kind === whichAddress && !brought && buttons.find(({ id }) => id === resolved)) || {}
  const [name = ''] = label.split(' · ')
  return peopleIn(label)
    .slice(-1)
    .map(({ address }) => ({ name, address }))
}

/**
 * Whether the user has written there. An answer copies the name that a stranger has chosen, so it makes nobody known by that. Where nobody can
 * say, nothing is said of it.
 */
async function lookedUp(person: Addressed, mayLook: boolean): Promise<Addressed> {
  if (person.isKnown || person.isNew || !mayLook) return person
  const sent = await searchAllOnce125(`in:sent to:${person.address}`)
  if (!sent.ok || sent.savedAt) return person
  const isThere = (mail: Mail) => readersOf(mail).some((one) => isSame(one, person) && isNamesake(one, person))
  if (sent.messages.some((mail) => !isAnswer(mail) && isThere(mail))) return { ...person, isKnown: true }
  if (sent.messages.flatMap(readersOf).some((one) => isSame(one, person))) return person
  const isOwn = (await ownAddresses()).some((address) => isSame({ name: '', address }, person))
  return { ...person, ...(isOwn ? { isKnown: true } : { isNew: true }) }
}

/**
 * Anybody may call themselves “My accountant”, or take the name of a friend. So whoever writes stands there with their address, but for those to whom
 * the user has written.
 */
export async function writersShown(mails: readonly Pick<Mail, 'from'>[]): Promise<(from: string) => string> {
  const among = writersAmong(mails.map(({ from }) => from))
  const named = mails.flatMap(({ from }) => peopleIn(from).slice(0, 1)).filter(ownName)
  const asked = [...new Set(named.map(({ address }) => `to:${address}`))]
  const sent = asked.length > 0 && mayLookIntoMail() ? await searchAllOnce125(`in:sent {${asked.join(' ')}}`) : null
  const met = sent?.ok ? sent.messages.flatMap(readersOf) : []
  return (from) => {
    const [writer] = peopleIn(from)
    return writer && !met.some((one) => isSame(one, writer)) ? withAddress(writer) : among(from)
  }
}

const readersOf = ({ to, cc }: Mail): Person[] => [to, cc].flatMap(peopleIn)

async function whichOf(
  chat: Chat,
  who: string,
  people: readonly Addressed[],
  mayLook: boolean = mayLookIntoMail(),
): Promise<Addressed | null> {
  const says = understandSays(chat)
  const offered = await Promise.all(people.slice(0, mostOffered).map((one) => lookedUp(one, mayLook)))
  const buttons = offered.map((person, place) => ({
    id: String(place),
    label: [ownName(person), person.address, person.isNew && says('mail.newAddress')].filter(Boolean).join(' · '),
  }))
  noteNames(chat, who)
  const text = says('mail.whichAddress', { who: literal(who) })
  const answer = await askOnce74(chat, { kind: whichAddress, text, buttons })
  return offered[Number(answer ?? Number.NaN)] ?? null
}

export const isSomebody = async (chat: Chat, named: string): Promise<boolean> =>
  named !== '' && (await peopleCalled(chat, named)).length > 0

/**
 * First whoever is kept on this device, then the contacts in the user's accounts, then whom mails were exchanged with. `besides`: whose many
 * mails would hide those of all others.
 */
async function peopleCalled(
  chat: Chat,
  named: string,
  mayLook: boolean = mayLookIntoMail(),
  besides: string = '',
): Promise<Addressed[]> {
  const isMeant = (person: Person) => isCalled(person, named)
  const known = (people: readonly Person[]) => unique(people.filter(isMeant).map((one) => ({ ...one, isKnown: true })))
  const kept = deviceDataRead150('gcontacts', 'searchContacts', { query: named })
  const onDevice = kept.hit ? [kept.data].flat().flatMap((entry) => ('emails' in entry ? peopleOf(entry) : [])) : []
  // Whoever had a phone that is unpaired by now may have put them there.
  const isSure = state.deviceData150.source !== 'unpaired'
  const contacts = known(isSure ? onDevice : [])
  if (contacts.length > 0) return contacts
  const inAccounts = known((await Promise.all([contactsAtGoogle(named), contactsInOutlook(named)])).flat())
  if (inAccounts.length > 0) return inAccounts
  // Whoever doesn't want their mail looked through just like that is asked for the address, unless the chat shows it.
  if (!mayLook) {
    const shown = listedMails(chat).flat()
    return unique([...shown.flatMap(({ from }) => peopleIn(from)), ...onDevice].filter(isMeant))
  }
  const words = named.replace(/["(){}:]/g, ' ').trim()
  const search = async (query: string) => {
    const found = await searchAllOnce125(query)
    return found.ok ? found.messages : []
  }
  // However many mails a stranger has sent under that name, those that the user has answered are among them.
  const [sent, all] = await Promise.all([
    search(`in:sent to:(${words})`),
    search(`{from:(${words}) to:(${words})}${besides && ` -from:${besides}`}`),
  ])
  const begun = sent.filter((mail) => !isAnswer(mail))
  const others = [...sent.flatMap(readersOf), ...all.flatMap((mail) => [...peopleIn(mail.from), ...readersOf(mail)])]
  const met = [...others, ...onDevice].filter((one) => isMeant(one) && !isMachine(one))
  return unique([...known(begun.flatMap(readersOf)), ...met])
}

const mayAsk = (tile: string, permission: string): boolean =>
  connState76(tile) === 'connected' && permissionValue(connectorRecord(tile), permission) === 'allow'

async function contactsInOutlook(query: string): Promise<Person[]> {
  if (!mayAsk('outlook', outlookContacts.ops.searchContacts[1])) return []
  const { ok, result } = await connectorCall('outlook-contacts', 'searchContacts', { query })
  return listOf(ok && recordOf(result).records).flatMap((one) => {
    const { Name, Email } = recordOf(recordOf(one).fields)
    return Email ? { name: textOf(Name), address: textOf(Email) } : []
  })
}

async function contactsAtGoogle(query: string): Promise<Person[]> {
  if (!mayAsk('gcontacts', gcontacts.ops.searchContacts[1])) return []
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

/** Those known first, then the one met most often, each address once. */
function unique(people: readonly Addressed[]): Addressed[] {
  const found = new Map<string, { person: Addressed; times: number }>()
  for (const person of people) {
    const key = person.address.toLowerCase()
    const before = found.get(key)
    const name = before?.person.name || person.name
    found.set(key, { person: { ...person, ...before?.person, name }, times: (before?.times ?? 0) + 1 })
  }
  const rankOf = ({ person, times }: { person: Addressed; times: number }) => (person.isKnown ? 1000 : 0) + times
  return [...found.values()].sort((one, other) => rankOf(other) - rankOf(one)).map(({ person }) => person)
}
