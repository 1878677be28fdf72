/*
 * Lets a service be connected from within a chat. A request is answered with a sentence and, where
 * a key alone is enough, a card that carries the service's id in `ref`. Once a key is saved, the
 * proof on the connector's record decides what the chat is told: that it works, that it is
 * unproven, or why a new card is needed. A message that asks for something in an unconnected
 * account gets a pointer to connecting it.
 */
import { vexoChatOfMsg70 } from '#chats/message'
import { postAssistant20 } from '#chats/post'
import { removeKey } from '#connectors/ask-service'
import { CONNECTOR_CATALOG76 } from '#connectors/catalogue'
import { connFind76 } from '#connectors/find-connector'
import { keyExtraLabel154, saveKey } from '#connectors/keys'
import { infoTile, legsOfTile } from '#connectors/operation-tables'
import { openOperations } from '#connectors/operations/leg'
import { connectorRecord, connState76, forgetConnector, isUsable } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import { needsSetUp, pageInstead, signInOf } from '#connectors/sign-in'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { escapePattern } from '#rules/phrases'
import { services } from '#rules/services'
import { said } from '#wishes/said'
import { namesOutside } from '#wishes/services'

const nameOf = (id: string) => connFind76(id)?.name ?? id

/** What is said to whoever wants a service connected: a card for its key, or the way to its sign-in. */
export function howToConnect(id: string, said: string): { line: string; fields?: Partial<Message> } {
  const name = nameOf(id)
  const says = connectorsSays(said)
  const { by } = signInOf(id)
  // The order counts: a connected service is told so before anything else, and missing set-up is
  // reported before a key is asked for.
  if (connState76(id) === 'connected') return { line: says('already', { name }) }
  if (by === 'nothing') return { line: says('never', { name, about: infoTile(id)?.desc }) }
  if (needsSetUp(id)) return { line: says('notSetUp', { name, id }) }
  // Only the first leg decides on extra fields and the hint. A tile without legs gets the plain
  // line about connecting.
  const [leg] = legsOfTile(id)
  // Where more than a key is wanted, the screen has the fields for it.
  if (by !== 'key' || !leg || leg.module.extraFields(leg.service).length > 0)
    return { line: says('connect', { name, id }) }
  const place = services[id]?.keyAt ?? ''
  const hint = says('keyFrom', { hint: leg.module.keyHint(leg.service), place })
  const card = { ref: id, displayName: name, serviceName: name }
  const instead = pageInstead(id) ? says('orSignIn', { name, id }) : ''
  return {
    line: [`${says('paste', { name })} ${says('ownKey')}`, hint, instead].filter(Boolean).join('\n\n'),
    fields: { vaultApiKeyCard88: card },
  }
}

/** Where a message asks for something in an account that isn't connected: the way to connect it. */
export function wayToAccount(message: string, telling: string): string {
  const marks = said(message).marks
  if (!marks.has('own') && !marks.has('show')) return ''
  const text = namesOutside(message) ? message.toLowerCase() : message
  // The name has to stand alone, so "Drive" isn't found in "Drives". Unlike `\b`, these
  // lookarounds also hold for a name that ends in a sign such as "+".
  const isNamed = ({ name }: { name: string }) =>
    new RegExp(`(?<!\\w)${escapePattern(text === message ? name : name.toLowerCase())}(?!\\w)`).test(text)
  const isToConnect = ({ id }: { id: string }) => !isUsable(id) && signInOf(id).by !== 'nothing' && !needsSetUp(id)
  // The first match in catalogue order wins, not the first in the message. Services already usable
  // are passed over, so a second one named can still be offered.
  const named = CONNECTOR_CATALOG76.flatMap(({ items }) => items).find((one) => isNamed(one) && isToConnect(one))
  return named ? connectorsSays(telling)('connectFirst', { name: named.name, id: named.id }) : ''
}

/** The key goes to the server and nowhere else. False when it didn't get there. */
export async function saveVaultApiKey88(id: string, key: string, message: Message): Promise<boolean> {
  const chat = state.chats[vexoChatOfMsg70(message) ?? '']
  // Passed to `saveKey` as a callback. It marks the card on the message itself, then saves the
  // chat with that mark.
  const isKept = () => {
    if (message.vaultApiKeyCard88) message.vaultApiKeyCard88.done = true
    save(chat)
  }
  const { ok } = await saveKey(id, key, undefined, isKept)
  // The result tells only whether the key was kept. A key that the service refuses still gives
  // true, and `tellOf` then posts a new card.
  if (ok && chat) await tellOf(chat, id)
  return ok
}

/**
 * Reads the outcome from the connector's record, so it has to run after `saveKey`.
 */
async function tellOf(chat: Chat, id: string): Promise<void> {
  const name = nameOf(id)
  const says = connectorsSays(chat)
  const { keyProof, keyProofMissing } = connectorRecord(id) ?? {}
  if (keyProof === 'verified') {
    const isToChange = legsOfTile(id).some(({ service, module }) =>
      openOperations(module.LEGS[service]!).some((op) => module.isWriteOp(service, op)),
    )
    await postAssistant20(
      chat,
      [says('proven', { name }), isToChange && says('unknownRights')].filter(Boolean).join(' '),
    )
    return
  }
  // Some services tell only when they are asked for something, and others may just not have answered.
  if (keyProof === 'unproven') {
    await postAssistant20(chat, says('unproven', { name }))
    return
  }
  // The missing field can be named only when the record tells which one it is; otherwise
  // "not-configured" ends up as "unverified" below.
  const isIncomplete = keyProof === 'not-configured' && keyProofMissing
  const error = isIncomplete
    ? says('incomplete', { field: keyExtraLabel154(id, keyProofMissing) })
    : says(keyProof === 'not-accepted' ? 'refused' : 'unverified')
  const card = { ref: id, displayName: name, serviceName: name, held: true, error }
  await postAssistant20(chat, says('pasteAgain', { name }), { vaultApiKeyCard88: card })
}

/**
 * The local record goes only after the removal has succeeded. On failure it stays as it was, and
 * the caller gets the falsy `ok`.
 */
export async function deleteVaultApiService88(id: string): Promise<{ ok?: boolean }> {
  const { ok } = await removeKey(id)
  if (ok) forgetConnector(id)
  return { ok }
}
