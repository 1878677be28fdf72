import { vexoChatOfMsg70 } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { removeKey } from '#connectors/call'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { keyProofNote152, saveKey } from '#connectors/keys'
import { connFind76 } from '#connectors/lookup'
import { infoTile, legsOfTile } from '#connectors/modules'
import { connectorRecord, connState76, forgetConnector, isUsable } from '#connectors/records'
import { needsSetUp, signInOf } from '#connectors/sign-in'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { escapePattern } from '#rules/phrases'
import { said } from '#wishes/said'
import { namesOutside } from '#wishes/services'

const nameOf = (id: string) => connFind76(id)?.name ?? id

/** What is said to whoever wants a service connected: a card for its key, or the way to its sign-in. */
export function howToConnect(id: string): { line: string; fields?: Partial<Message> } {
  const name = nameOf(id)
  const { by } = signInOf(id)
  if (connState76(id) === 'connected') return { line: `${name} is already connected and working.` }
  if (by === 'nothing') return { line: infoTile(id)?.desc ?? `I can't connect ${name} yet.` }
  if (needsSetUp(id))
    return { line: `The ${name} sign-in isn't set up yet — its sign-in details need to be added first.` }
  const [leg] = legsOfTile(id)
  // Where more than a key is wanted, the screen has the fields for it.
  if (by !== 'key' || !leg || leg.module.extraFields(leg.service).length > 0)
    return { line: `[Connect ${name}](vexora://connect?service=${id}) — nothing happens until you tap Connect there.` }
  const line = `Paste your ${name} token for ${name} below. It goes straight to the vault — it is never shown in the chat.\n\n${leg.module.keyHint(leg.service)}`
  return { line, fields: { vaultApiKeyCard88: { ref: id, displayName: name, serviceName: name } } }
}

/** Where a message asks for something in an account that isn't connected: the way to connect it. */
export function wayToAccount(message: string): string {
  const marks = said(message).marks
  if (!marks.has('own') && !marks.has('show')) return ''
  const text = namesOutside(message) ? message.toLowerCase() : message
  const isNamed = ({ name }: { name: string }) =>
    new RegExp(`(?<!\\w)${escapePattern(text === message ? name : name.toLowerCase())}(?!\\w)`).test(text)
  const isToConnect = ({ id }: { id: string }) => !isUsable(id) && signInOf(id).by !== 'nothing' && !needsSetUp(id)
  const named = CONNECTOR_CATALOG76.flatMap(({ items }) => items).find((one) => isNamed(one) && isToConnect(one))
  if (!named) return ''
  return `[Connect ${named.name}](vexora://connect?service=${named.id}) — nothing happens until you tap Connect there, then ask me again.`
}

/** The key goes to the server and nowhere else. False when it didn't get there. */
export async function saveVaultApiKey88(id: string, key: string, message: Message): Promise<boolean> {
  const chat = state.chats[vexoChatOfMsg70(message) ?? '']
  const isKept = () => {
    if (message.vaultApiKeyCard88) message.vaultApiKeyCard88.done = true
    save(chat)
  }
  const { ok } = await saveKey(id, key, undefined, isKept)
  if (ok && chat) await tellOf(chat, id)
  return ok
}

async function tellOf(chat: Chat, id: string): Promise<void> {
  const name = nameOf(id)
  const record = connectorRecord(id)
  if (record?.keyProof === 'verified') {
    await postAssistant20(chat, `Done — ${name} is connected. I read one thing from it to prove it answers.`)
    return
  }
  // Some services tell only when they are asked for something, and others may just not have answered.
  if (record?.keyProof === 'unproven') {
    await postAssistant20(
      chat,
      `The key for ${name} is saved. It shows whether it works when you first ask me for something there.`,
    )
    return
  }
  const error = `The key is saved${keyProofNote152(record, id).replace(/^ — (?:saved, )?/, ', but ')}`
  const card = { ref: id, displayName: name, serviceName: name, held: true, error }
  await postAssistant20(chat, `Paste your ${name} token for ${name} below.`, { vaultApiKeyCard88: card })
}

export async function deleteVaultApiService88(id: string): Promise<{ ok?: boolean }> {
  const { ok } = await removeKey(id)
  if (ok) forgetConnector(id)
  return { ok }
}
