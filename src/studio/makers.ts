import { guard } from '#core/guard'
import { membersOf, shape } from '#core/readers'
import { repaint } from '#core/shows'
import { pause } from '#relay/deadline'
import { relayFetch76, relayHeaders65, withTimeout } from '#relay/request'
import { recordOf } from '#rules/record'
import type { PictureMaker, PictureMakers } from '#rules/wire/picture-routes'
import type { GenModel, Surface } from '#studio/types'

/** In milliseconds: longer than the relay waits for the picture server. */
const patience = 8000
const freshFor = 30_000

let known: Omit<PictureMakers, 'ok'> | null = null
let asked: Promise<void> | null = null

const readServer = shape<PictureMaker>(() => ({ missing: '', address: '', hasKey: false }))
const readModels = membersOf(shape(() => ({ by: '', model: '', isOwn: false })))

/** Who would make a picture or video with this model. Null: nobody. Undefined: that isn't known yet. */
export function makerOf(id: string): PictureMakers['models'][string] | null | undefined {
  return known ? (known.models[id] ?? null) : undefined
}

/** The server that makes pictures, or videos. Undefined while that isn't known yet. */
export function serverFor(surface: Surface): PictureMaker | undefined {
  return known?.servers[surface]
}

/** Why nothing makes pictures or videos: a sentence for people. Empty when something does. */
export function whyNoMaker(surface: Surface): string {
  return serverFor(surface)?.missing ?? ''
}

/** Whether anything makes pictures, or videos, for this user. */
export function hasMaker(surface: Surface): boolean {
  return serverFor(surface)?.missing === ''
}

/** A server at home has its own models, whichever of ours was picked. */
export function nameOfModel({ id, label }: GenModel): string {
  return makerOf(id)?.model.split('/').at(-1) || label
}

/** Of those that are the same at their maker, one: there is nothing to choose between them. */
export function toChoose(models: readonly GenModel[], picked: string): GenModel[] {
  const inFront = models.toSorted((one, other) => Number(other.id === picked) - Number(one.id === picked))
  const sameAs = (id: string) => makerOf(id)?.model || id
  return models.filter(({ id }) => inFront.find((one) => sameAs(one.id) === sameAs(id))?.id === id)
}

/** Until it is known who makes pictures, nobody can say that they can't be made. */
export function untilMakersKnown(): Promise<void> {
  return known ? Promise.resolve() : lookForMakers()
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

/** Something was connected just now. */
export function lookAgainForMakers(): Promise<void> {
  asked = null
  return lookForMakers()
}

async function ask(): Promise<void> {
  const response = await withTimeout(relayFetch76('/api/generate', { headers: relayHeaders65() }), patience)
  if (!response.ok) return
  const answer = recordOf(await response.json())
  const models = readModels(answer.models)
  const [image, video] = (['image', 'video'] as const).map((surface) => readServer(recordOf(answer.servers)[surface]))
  if (!models || !image || !video) return
  const servers = { image, video }
  if (JSON.stringify({ models, servers }) === JSON.stringify(known)) return
  known = { models, servers }
  repaint()
}
