import { shape } from '#core/readers'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'
import { isRecord, listOf, recordOf } from '#rules/record'
import type { ConnectedServer, ServerRefused, ServerToConnect } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'

/** Where a server can be connected: the model that answers, what hears, and what makes pictures and videos. */
export type ServerPlace = 'model' | 'listener' | 'makers/image' | 'makers/video'

/**
 * What is connected there, or why it isn't. POST connects another, and DELETE forgets it. Null when Vexora's own server
 * gives no answer.
 */
export async function askServer(
  place: ServerPlace,
  method: 'GET' | 'POST' | 'DELETE' = 'GET',
  wanted?: ServerToConnect,
): Promise<ConnectedServer | ServerRefused | null> {
  const answer = await ask(place, method, wanted)
  return (recordOf(answer).ok === true ? readConnected(answer) : readRefused(answer)) ?? null
}

/** The models that the connected server has. None when it doesn't tell. */
export async function offeredModels(place: ServerPlace): Promise<string[]> {
  return namesIn(recordOf(await ask(`${place}/offered`, 'GET')).models)
}

const namesIn = (models: unknown) => listOf(models).filter((name) => typeof name === 'string')

const readConnected = shape<ConnectedServer>(() => ({
  ...{ ok: true, from: 'nowhere', url: '', name: '', hasKey: false, mayChange: false, isThere: false },
}))

function readRefused(answer: unknown): ServerRefused | undefined {
  if (!isRecord(answer)) return undefined
  const refused = shape<ServerRefused>(() => ({ ok: false, code: 'NO_ANSWER', error: '' }))(answer)
  return refused && { ...refused, models: namesIn(answer.models) }
}

function ask(path: string, method: string, body?: object): Promise<unknown> {
  // The relay may try the server for most of it.
  const signal = AbortSignal.timeout(PATIENCE.page.trial)
  const headers = relayHeaders65({ 'Content-Type': 'application/json' })
  return fetch(`${RELAY65}/${path}`, { method, headers, signal, ...(body && { body: JSON.stringify(body) }) }).then(
    (response) => response.json().catch(() => null),
    () => null,
  )
}
