import { guard } from '#core/guard'
import { repaint } from '#core/shows'
import { pause } from '#relay/deadline'
import { relayFetch76, relayHeaders65, withTimeout } from '#relay/request'
import type { PictureMakers } from '#rules/wire/relay-routes'

/** In milliseconds: longer than the relay waits for the picture server. */
const patience = 8000
const freshFor = 30_000

let known: Pick<PictureMakers, 'models' | 'missing'> | null = null
let asked: Promise<void> | null = null

/** Who would make a picture or video with this model. Null: nobody. Undefined: that isn't known yet. */
export function makerOf(model: string): { by: string } | null | undefined {
  return known ? (known.models[model] ?? null) : undefined
}

/** Why nothing makes pictures, and what to do: a sentence for people. Empty when something does. */
export function whyNoMaker(): string {
  return known?.missing ?? ''
}

/** Whether anything makes pictures, or videos, for this user. */
export function hasMaker(models: readonly { id: string }[]): boolean {
  return models.some(({ id }) => makerOf(id))
}

/** Asks the relay again, at most twice a minute. Whatever shows it is painted when the answer is another one. */
export function lookForMakers(): Promise<void> {
  asked ??= guard('Asking who makes pictures', ask, undefined).finally(() => {
    void pause(freshFor).then(() => {
      asked = null
    })
  })
  return asked
}

async function ask(): Promise<void> {
  const response = await withTimeout(relayFetch76('/api/generate', { headers: relayHeaders65() }), patience)
  if (!response.ok) return
  const { models, missing } = (await response.json()) as PictureMakers
  if (JSON.stringify({ models, missing }) === JSON.stringify(known)) return
  known = { models, missing }
  repaint()
}
