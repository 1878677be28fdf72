import { howToConnect } from '#connectors/by-talking'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { whyNotSignedOut } from '#connectors/detail-rows'
import { connSignout64 } from '#connectors/grants'
import { legsOfTile } from '#connectors/modules'
import { changeConnector, connectorRecord, connState76 } from '#connectors/records'
import { signInOf } from '#connectors/sign-in'
import { state } from '#core/state'
import { save } from '#core/storage'
import { appNames } from '#rules/app-names'
import { connectionAsk, servicesCalled } from '#rules/asks/connection-asks'
import type { Asked, Outcome } from '#talk/asked'
import type { Dispatch } from '#talk/context'
import { say } from '#talk/say'
import { isSure, offer } from '#understand/branches/records'
import { revokeAlwaysAllow125 } from '#vault/reads/scopes'

interface Tile {
  id: string
  name: string
}

const isLinked = ({ id }: Tile) => /^(?:connected|attention)$/.test(connState76(id))

/** What the user asks of their connected services, and the ends of these. */
export async function tendConnections(asked: Asked): Promise<Outcome> {
  const { chat, text, understanding } = asked
  const { action, service = '', recipient = '', tier } = understanding.connection105 ?? {}
  const tiles: Tile[] = CONNECTOR_CATALOG76.flatMap(({ items }) => items)
  if (action === 'list') return say(chat, whatIsConnected(tiles.filter(isLinked)))
  if (action === 'messages' || action === 'plans' || action === 'figures') {
    return (await import('#understand/branches/across')).tellAcross(asked, action)
  }
  if (action === 'journal') return (await import('#understand/branches/journal')).tellJournal(asked, service)
  if (!service?.trim()) return say(chat, 'Which connection do you mean?')
  const called = servicesCalled(service, tiles).flatMap((id) => tiles.find((tile) => tile.id === id) ?? [])
  const linked = called.filter(isLinked)
  const tile = linked[0] ?? called[0]
  if (!tile) {
    // "Is the lamp connected?" was taken for such a question by its words alone.
    return connectionAsk(text) ? { handled: false } : say(chat, `I could not find a connection called "${service}".`)
  }
  if (action === 'reading') return setReading(chat, service, tier)
  if (action === 'status') return say(chat, (linked.length > 0 ? linked : [tile]).map(statusOf).join('\n'))
  if (action === 'connect') {
    const { line, fields } = howToConnect(tile.id)
    return say(chat, line, fields)
  }
  if (action === 'revoke_always') return revoke(chat, tile, recipient?.trim() ?? '')
  if (action !== 'disconnect') {
    return say(chat, 'For a connection I can tell you its status, connect or disconnect it — which one?')
  }
  if (linked.length > 1) {
    const ways = linked.map(({ name }) => ({ label: name, text: `Disconnect ${name}` }))
    return offer(chat, 'Which connection do you mean?', ways)
  }
  return disconnect(chat, tile)
}

const tiers = { allow: 'turned on', ask: 'set to ask first', deny: 'turned off' } as const

/** Whether the assistant may look into a service: at once, after a question, or not at all. */
export async function setReading(chat: Asked['chat'], service: string, tier: unknown): Promise<Outcome> {
  const tiles: Tile[] = CONNECTOR_CATALOG76.flatMap(({ items }) => items)
  const tile = servicesCalled(service, tiles).flatMap((id) => tiles.find((one) => one.id === id) ?? [])[0]
  if (!tile) return say(chat, `I could not find a connection called "${service}".`)
  const { id, name } = tile
  if (tier !== 'allow' && tier !== 'ask' && tier !== 'deny') {
    return say(
      chat,
      `Say whether reading from ${name} should be on, ask first, or off — for example "turn off reading for ${name}".`,
    )
  }
  if (!isLinked(tile)) return say(chat, `${name} isn't connected, so there is nothing to switch off. Connect it first.`)
  const reads = legsOfTile(id).flatMap(({ module, service }) =>
    Object.values(module.LEGS[service]!.ops).flatMap(([kind, permission]) => (kind === 'r' ? permission : [])),
  )
  const perms = Object.fromEntries(reads.map((permission) => [permission, tier] as const))
  changeConnector(id, { perms: { ...connectorRecord(id)?.perms, ...perms } })
  return say(chat, `Reading from ${name} is ${tiers[tier]} now.`)
}

function whatIsConnected(linked: readonly Tile[]): string {
  if (linked.length === 0)
    return `Nothing is connected right now. Connect a service in Settings → ${appNames.services}.`
  return `Connected: ${linked.map(({ id, name }) => `${name} (${connState76(id)})`).join(', ')}.`
}

function statusOf({ id, name }: Tile): string {
  const now = connState76(id)
  if (now === 'attention')
    return `${name} is connected but needs attention — open it in Settings → ${appNames.services}.`
  return `${name} is ${now === 'connected' ? '' : 'not '}connected.`
}

async function disconnect(chat: Asked['chat'], { id, name }: Tile): Promise<Dispatch> {
  if (connState76(id) === 'disconnected') return say(chat, `${name} is not connected — nothing to disconnect.`)
  if (signInOf(id).by === 'server')
    return say(chat, `${name} works with the key of your Vexora server, so there is nothing to disconnect.`)
  const question = `Disconnect ${name}? This signs it out of Vexora.`
  if (!(await isSure(chat, 'connection-disconnect105', question, 'Yes, disconnect it'))) {
    return say(chat, 'Kept it — still connected.')
  }
  const done = await connSignout64(id)
  if (done.ok) return say(chat, `${name} is disconnected.`)
  const isUnconfirmed = done.error === 'status_unavailable'
  return say(
    chat,
    isUnconfirmed
      ? whyNotSignedOut(done.error)
      : `Disconnect did not go through — still signed in. Try again in Settings → ${appNames.services}.`,
  )
}

function revoke(chat: Asked['chat'], { id, name }: Tile, recipient: string): Promise<Dispatch> {
  if (!recipient) return say(chat, 'Which address should stop being always allowed?')
  if (!revokeAlwaysAllow125(state.connectors76, id, recipient)) {
    return say(chat, `${recipient} was not always allowed for ${name} — nothing changed.`)
  }
  save()
  return say(chat, `${recipient} will no longer send without asking.`)
}
