/*
 * Answers what a user asks or orders about connected services: what is linked, what can be,
 * whether it may be read, and how a link or a standing permission to send mail ends.
 * tendConnections is the main way in, and askService turns another kind of request into the same
 * form and passes it on. The service's name is matched against the catalogue, linked services are
 * preferred, and the action then picks the reply or the change. Signing out waits for a yes, and
 * so does allowing reads unless the user's own words ask for it.
 */
import { unsafeService } from '#connectors/cannot-be-connected'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connSignout64, permitReads } from '#connectors/check-and-sign-out'
import { howToConnect } from '#connectors/connect-by-talking'
import { revokeAlwaysAllow125 } from '#connectors/may-do'
import { connectorRecord, connState76 } from '#connectors/records'
import { type ConnectorsSays, connectorsSays } from '#connectors/says'
import { needsSetUp, signInOf } from '#connectors/sign-in'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { addressesSaid } from '#rules/asks/address-said'
import { connectionAsk, servicesCalled } from '#rules/asks/connection-asks'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { isSure, offer } from '#understand/branches/which-record'

/**
 * What is needed of a catalogue entry. setReading uses the entries without working out a maker,
 * since it deals with one service at a time.
 */
interface Tile {
  id: string
  name: string
  /** One account there has several services, such as Google's. */
  maker?: string | undefined
}

/**
 * Other ways of signing in give undefined, so services that use them are never taken together as
 * one account.
 */
function makerOf(id: string): string | undefined {
  const { by } = signInOf(id)
  return by === 'google' || by === 'microsoft' ? by : undefined
}

/**
 * A link that needs attention still counts, so it is listed and can be ended. A pending sign-in
 * doesn't.
 */
const isLinked = ({ id }: Tile) => /^(?:connected|attention)$/.test(connState76(id))

/** What the user asks of their connected services, and the ends of these. */
export async function tendConnections(asked: Asked): Promise<Outcome> {
  const { chat, text, said, understanding } = asked
  const says = connectorsSays(said)
  // The defaults stand in for undefined only. A null gets through, hence the optional calls before
  // trim further down.
  const { action, service = '', recipient = '', tier } = understanding.connection105 ?? {}
  const tiles: Tile[] = CONNECTOR_CATALOG76.flatMap(({ items }) =>
    items.map(({ id, name }) => ({ id, name, maker: makerOf(id) })),
  )
  // Listing comes before the look at the service, because it needs none.
  if (action === 'list') return say(chat, whatIsConnected(says, tiles.filter(isLinked)))
  if (action === 'messages' || action === 'plans' || action === 'figures') {
    return (await import('#understand/branches/all-services')).tellAcross(asked, action)
  }
  if (action === 'journal') return (await import('#understand/branches/what-was-read')).tellJournal(asked, service)
  // From here on a service is needed. Only connecting makes sense without one: it is answered with
  // everything that can be linked.
  if (!service?.trim()) return say(chat, action === 'connect' ? whatCanBe(says, tiles) : says('which'))
  // The order of servicesCalled is kept, and an id without a tile falls out.
  const called = servicesCalled(service, tiles).flatMap((id) => tiles.find((tile) => tile.id === id) ?? [])
  const linked = called.filter(isLinked)
  // "Calendar" may mean several services. If only Outlook is linked, it is meant; if none is, the
  // first one called so stands in, so that the reply has a name.
  const tile = linked[0] ?? called[0]
  if (!tile) {
    // What has an address of its own is no service of the list.
    if (action === 'connect' && addressesSaid(service).length > 0) return say(chat, says('ownServer'))
    const unsafe = unsafeService(service)
    if (unsafe) return say(chat, says('unsafe', { name: unsafe.name, secret: unsafe.secret }))
    // "Is the lamp connected?" was taken for such a question by its words alone.
    return connectionAsk(text) ? { handled: false } : say(chat, says('unknown', { name: service }))
  }
  if (action === 'reading') return setReading(asked, service, tier)
  if (action === 'status')
    return say(
      chat,
      (linked.length > 0 ? linked : [tile]).map((one) => says(stateOf(one), { name: withAccount(one) })).join('\n'),
    )
  // The maker has to exist as well as match: two services without one would otherwise be equal,
  // both being undefined, and pass for one account.
  const isWholeAccount = called.length > 1 && called.every(({ maker }) => maker && maker === tile.maker)
  // Once all services of the account are linked, this is passed over and the first linked one is
  // explained below.
  if (action === 'connect' && isWholeAccount && linked.length < called.length) return say(chat, whatCanBe(says, called))
  if (action === 'connect') {
    const { line, fields } = howToConnect(tile.id, said)
    return say(chat, line, fields)
  }
  if (action === 'revoke_always') return revoke(asked, tile, recipient?.trim() ?? '')
  if (action !== 'disconnect') return say(chat, says('ways'))
  // Services of one account may end together after one yes. Linked ones of different makers may
  // not, so the user picks, and each choice is a full order for a single service.
  if (linked.length > 1 && !isWholeAccount) {
    const ways = linked.map(({ name }) => ({ label: name, text: says('disconnect', { name }) }))
    return offer(chat, says('which'), ways)
  }
  // With nothing linked the one tile is still handed on, and disconnect finds the fitting reply.
  return disconnect(asked, linked.length > 0 ? linked : [tile])
}

/** Whether the assistant may look into a service: at once, after a question, or not at all. */
export async function setReading({ chat, said, text }: Asked, service: string, tier: unknown): Promise<Outcome> {
  const says = connectorsSays(said)
  const tiles: Tile[] = CONNECTOR_CATALOG76.flatMap(({ items }) => items)
  const tile = servicesCalled(service, tiles).flatMap((id) => tiles.find((one) => one.id === id) ?? [])[0]
  if (!tile) return say(chat, says('unknown', { name: service }))
  const { id, name } = tile
  // The tier is of unknown type, so it is checked here. Past this line it is one of three words,
  // which permitReads and the key of the reply rely on.
  if (tier !== 'allow' && tier !== 'ask' && tier !== 'deny') return say(chat, says('howToRead', { name }))
  if (!isLinked(tile)) return say(chat, says('nothingToRead', { name }))
  // A model may have been told to want it. "Turn on reading for Gmail" is the user's own yes.
  const isSaid =
    connectionAsk(text)?.tier === tier && servicesCalled(connectionAsk(text)?.service ?? '', tiles)[0] === id
  // A function, so that the question appears only when it is called: for "allow", and only if the
  // user's own text didn't say so. "Ask" and "deny" take effect without a question.
  const mayRead = () => isSure(chat, 'connection-reading105', says('mayRead', { name }), says('yesRead'), says('keep'))
  if (tier === 'allow' && !isSaid && !(await mayRead())) return say(chat, says('kept'))
  permitReads(id, tier)
  return say(chat, says(`reading.${tier}`, { name }))
}

/** Whoever has several accounts asks which one it is. */
function withAccount({ id, name }: Tile): string {
  const { email } = connectorRecord(id) ?? {}
  return email ? `${name} (${email})` : name
}

/** Until a sign-in has come to its end, nothing is connected. */
function stateOf({ id }: Tile): 'connected' | 'attention' | 'disconnected' {
  // The states have no "pending" in what is told to the user, so it is folded into "disconnected"
  // here.
  const now = connState76(id)
  return now === 'pending' ? 'disconnected' : now
}

function whatIsConnected(says: ConnectorsSays, linked: readonly Tile[]): string {
  if (linked.length === 0) return says('none')
  return says('all', { names: linked.map((tile) => `${tile.name} (${says(`states.${stateOf(tile)}`)})`) })
}

/** Those that the server doesn't know yet can't be signed into, so they are named apart. */
function whatCanBe(says: ConnectorsSays, tiles: readonly Tile[]): string {
  // Services without any way to sign in are left out, and so are those already linked.
  const open = tiles.filter((tile) => signInOf(tile.id).by !== 'nothing' && !isLinked(tile))
  const link = ({ id, name }: Tile) => `[${name}](vexora://connect?service=${id})`
  const [ready, later] = [open.filter(({ id }) => !needsSetUp(id)), open.filter(({ id }) => needsSetUp(id))]
  // An empty group yields false and is filtered out, so no blank paragraph stands in its place.
  return [
    ready.length > 0 && says('choice', { names: ready.map(link) }),
    later.length > 0 && says('choiceLater', { names: later.map(({ name }) => name) }),
  ]
    .filter(Boolean)
    .join('\n\n')
}

async function disconnect({ chat, said }: Asked, tiles: readonly Tile[]): Promise<Dispatch> {
  const says = connectorsSays(said)
  const name = tiles.map((tile) => tile.name).join(', ')
  // A pending sign-in isn't "disconnected", so it passes this check and can be ended too.
  if (tiles.every(({ id }) => connState76(id) === 'disconnected')) return say(chat, says('nothingToEnd', { name }))
  // One service of this kind holds back the whole set, before anything is asked or signed out.
  if (tiles.some(({ id }) => signInOf(id).by === 'server')) return say(chat, says('ofServer', { name }))
  if (!(await isSure(chat, 'connection-disconnect105', says('end', { name }), says('yesEnd'), says('keep')))) {
    return say(chat, says('kept'))
  }
  const lines: string[] = []
  // One after the other, each with a line of its own: a sign-out that reports an error doesn't
  // keep the next from being tried. With "status_unavailable" it isn't known whether it ended, and
  // the line says so.
  for (const tile of tiles) {
    const done = await connSignout64(tile.id)
    if (done.ok) lines.push(says('ended', { name: tile.name }))
    else lines.push(says(done.error === 'status_unavailable' ? 'maybeEnded' : 'notEnded'))
  }
  return say(chat, lines.join('\n'))
}

async function revoke({ chat, said }: Asked, { id, name }: Tile, named: string): Promise<Dispatch> {
  const says = connectorsSays(said)
  // "Never ever send a mail without asking me"
  const isNobody = Object.keys(connectorRecord(id)?.alwaysAllow ?? {}).length === 0
  // Without a name there are two cases: nobody is on the list, so mail is always asked about, or
  // somebody is, and the user has to say who.
  if (!named) return say(chat, says(isNobody ? 'asksAlways' : 'whichAddress'))
  const recipient = await addressOf(chat, id, named)
  // The user was asked who is meant and no answer came of it, so the turn ends without another
  // line.
  if (!recipient) return { handled: true }
  if (!revokeAlwaysAllow125(state.connectors76, id, recipient))
    return say(chat, says('neverAllowed', { address: recipient, name }))
  // The permission was taken out of the state in memory, so it has to be saved. The return above
  // skips this, as nothing changed there.
  save()
  return say(chat, says('asksAgain', { address: recipient }))
}

/** "Ben" is whoever is called so among those whose mail goes out unasked. Nothing where the user was asked, and has gone on. */
async function addressOf(chat: Chat, id: string, named: string): Promise<string | null> {
  if (named.includes('@')) return named
  const { addresseeOf, isCalled } = await import('#understand/branches/mail-people')
  const trusted = Object.keys(connectorRecord(id)?.alwaysAllow ?? {})
  // The list holds bare addresses, so the name is empty and only the address can match.
  const found = trusted.filter((address) => isCalled({ name: '', address }, named))
  if (found.length === 1) return found[0]!
  // Reached when none or several fit. If the person found has no address, the name goes back as it
  // was said.
  const person = await addresseeOf(chat, named)
  return person && ('address' in person ? person.address : named)
}

/**
 * Puts the three words of the other request into the actions that tendConnections knows.
 */
const waysOf = { connect: 'connect', remove: 'disconnect', list: 'list' } as const

/** What is read there the answering model finds out with its tools. */
export async function askService(asked: Asked): Promise<Outcome> {
  const { action, service } = asked.understanding.apiAsk88 ?? {}
  if (!action) return null
  // A null service becomes undefined here, so that the default in tendConnections applies.
  const connection105 = { action: waysOf[action], service: service ?? undefined }
  // The request is copied with the new reading put in, so the caller's own object stays as it was.
  return tendConnections({ ...asked, understanding: { ...asked.understanding, connection105 } })
}
