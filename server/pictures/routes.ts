/*
 * Serves what a client needs to have pictures and videos made: the models on offer, orders, and
 * the files that go in and come out. Placing an order checks and stores it and answers at once;
 * the client then follows `statusUrl` until links to files or an error take its place. Orders are
 * made elsewhere, so these handlers only read or change the queue. What is offered depends on the
 * makers as they are set when the request comes.
 */
import { randomBytes } from 'node:crypto'
import type { Context } from 'hono'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { GenerationFailed, GenerationState, PictureMaker, PictureMakers } from '#rules/wire/picture-routes'
import { findModel, genModelsFor133 } from '#studio/find-model'
import type { Surface } from '#studio/types'
import type { Capability } from '../relay/ground'
import { readJson } from '../relay/read-json'
import { relayAddress } from '../site/facts'
import { absence, isSame, type Maker, modelFor, modelsOf, NotMade, nameOf, tryKey } from './maker'
import type { Order } from './orders'

/** For everybody who knows their names: a page shows them without a token, and a provider may fetch what was sent. */
export const pictureFiles: Capability = (relay, { pictures }) => {
  relay.get('/gen-media/:name', (context) => pictures.files.answer(context, context.req.param('name')))
}

export const pictures: Capability = (relay, { settings, pictures: { files, orders, makers } }) => {
  const link = (context: Context, path: string) => relayAddress(context, settings) + path
  // The status decides which fields exist: links once completed, an address to ask again while
  // waiting, and the error for every other end.
  const present = (context: Context, { id, status, file, error }: Order): GenerationState => {
    if (status === 'completed') {
      const url = link(context, `/gen-media/${file}`)
      // The file's ending tells the kind: a name with `.webm` is shown as a video, one with `.png`
      // as a list with one image.
      return /\.(?:mp4|webm|mov)$/.test(file) ? { status, video: url } : { status, images: [{ url }] }
    }
    if (status === 'queued' || status === 'processing') {
      return { status, statusUrl: link(context, `/api/generate/orders/${id}`) }
    }
    return { status, error }
  }
  const refuse = (context: Context, status: 400 | 401 | 404, code: string, reason: string) =>
    context.json({ error: { code, reason } } satisfies GenerationFailed, status)

  relay.get('/api/generate', async (context) => {
    // The models of both kinds go into one map by id, while the rest of each answer stays apart
    // under `servers`.
    const [{ models: images, ...image }, { models: videos, ...video }] = await Promise.all([
      madeBy(makers.of('image'), 'image'),
      madeBy(makers.of('video'), 'video'),
    ])
    const servers = { image, video }
    return context.json({ ok: true, models: { ...images, ...videos }, servers } satisfies PictureMakers)
  })

  relay.get('/api/generate/orders/:id', (context) => {
    const order = orders.get(context.req.param('id'))
    return order ? context.json(present(context, order)) : refuse(context, 404, 'NO_ORDER', 'This order isn’t known.')
  })

  relay.delete('/api/generate/orders/:id', (context) => {
    orders.cancel(context.req.param('id'))
    return context.json({ ok: true })
  })

  relay.post('/api/generate/:model', async (context) => {
    const model = findModel(context.req.param('model'))
    const plane = recordOf(await readJson(context))
    if (!model) return refuse(context, 404, 'UNKNOWN_MODEL', 'This model isn’t known.')
    if (!textOf(recordOf(plane.prompt).text).trim())
      return refuse(context, 400, 'INVALID_REQUEST', 'prompt is required')
    // Checked for the kind of this model alone, so a picture server doesn't help an order for a
    // video. `make` checks again, since settings can change while the order waits.
    if (!makers.of(model.surface)) {
      return refuse(context, 401, 'MISSING_CREDENTIAL', `The ${model.surface} provider is not set up yet.`)
    }
    const sent = context.req.header('Idempotency-Key') ?? ''
    // The client's key becomes the order's id, so that a repeated request meets the same order. A
    // key such as `one` is too short and gives way to 32 random hex digits, which means that a
    // retry with it is a new order.
    const id = /^[\w-]{16,80}$/.test(sent) ? sent : randomBytes(16).toString('hex')
    // `model` comes last to replace whatever the body holds under that name. The maker is later
    // chosen by this id.
    return context.json(present(context, orders.add(id, JSON.stringify({ ...plane, model: model.id }))))
  })

  relay.post('/api/blob', async (context) => {
    await readJson(context)
    const token = randomBytes(16).toString('hex')
    return context.json({ ok: true, token, uploadUrl: link(context, `/api/blob/${token}`) })
  })

  relay.put('/api/blob/:token', async (context) => {
    const name = await files.keep(new Uint8Array(await context.req.arrayBuffer()), { isPassing: true })
    if (!name) return context.json({ ok: false, error: 'This kind of file can’t be sent along.' }, 415)
    return context.json({ ok: true, url: link(context, `/gen-media/${name}`) })
  })

  // The functions are taken off `files` and called on their own, so they must not depend on
  // `this`.
  for (const [way, act] of [
    ['drop', files.remove],
    ['back', files.bringBack],
  ] as const) {
    relay.post(`/gen-media/${way}`, async (context) => {
      const { names } = recordOf(await readJson(context))
      // One after the other: if one fails, the names before it stay done and those after it are
      // not touched.
      for (const name of listOf(names)) await act(textOf(name))
      return context.json({ ok: true })
    })
  }
}

/** What is offered of a kind, by the ids of the catalogue. */
async function madeBy(maker: Maker | null, kind: Surface): Promise<Pick<PictureMakers, 'models'> & PictureMaker> {
  if (!maker) return { models: {}, missing: absence(kind, null), address: '', hasKey: false }
  const { url, key, since } = maker
  const server = { address: new URL(url).host, hasKey: Boolean(key), since }
  try {
    // The key is tried along with the list, so that a refused key shows before anything is
    // ordered. A failure of either leads to the catch below.
    const [offered] = await Promise.all([modelsOf(maker), tryKey(maker)])
    const found = genModelsFor133(kind).flatMap(({ id }) => {
      const model = modelFor(maker, offered, id)
      // An id for which the server has no fitting model is left out. An empty name still counts as
      // found.
      if (model === null) return []
      return [[id, { by: nameOf(maker), model: isSame(model, id) ? '' : model, isOwn: maker.isOwn }] as const]
    })
    const missing = found.length > 0 ? '' : absence(kind, maker, true)
    return { ...server, models: Object.fromEntries(found), missing }
  } catch (error) {
    // Only `NotMade` carries words for people. Anything else is passed on as a real error.
    if (!(error instanceof NotMade)) throw error
    return { ...server, models: {}, missing: error.message, refusesKey: error.because === 'refused' }
  }
}
