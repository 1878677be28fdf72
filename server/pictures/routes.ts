import { randomBytes } from 'node:crypto'
import type { Context } from 'hono'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import type { GenerationFailed, GenerationState, PictureMakers } from '#rules/wire/relay-routes'
import { GEN_MODELS133 } from '#studio/models'
import { readJson } from '../relay/body'
import type { Capability } from '../relay/routes'
import { relayAddress } from '../site/facts'
import type { Order } from './orders'
import { absence, modelOf, nameOf } from './server'

/** For everybody who knows their names: a page shows them without a token, and a provider may fetch what was sent. */
export const pictureFiles: Capability = (relay, { pictures }) => {
  relay.get('/gen-media/:name', (context) => pictures.files.answer(context, context.req.param('name')))
}

export const pictures: Capability = (relay, ground) => {
  const { settings } = ground
  const { files, orders } = ground.pictures
  const server = settings.pictureServer

  const link = (context: Context, path: string) => relayAddress(context, settings) + path
  const present = (context: Context, { id, status, file, error }: Order): GenerationState => {
    if (status === 'completed') return { status, images: [{ url: link(context, `/gen-media/${file}`) }] }
    if (status === 'queued' || status === 'processing') {
      return { status, statusUrl: link(context, `/api/generate/orders/${id}`) }
    }
    return { status, error }
  }
  const refuse = (context: Context, status: 400 | 401 | 404, code: string, reason: string) =>
    context.json({ error: { code, reason } } satisfies GenerationFailed, status)

  relay.get('/api/generate', async (context) => {
    const model = server && (await modelOf(server))
    if (!server || model === null) {
      return context.json({ ok: true, models: {}, missing: absence(server) } satisfies PictureMakers)
    }
    const by = [nameOf(server), model].filter(Boolean).join(' · ')
    const made = GEN_MODELS133.filter(({ surface }) => surface === 'image')
    const models = Object.fromEntries(made.map(({ id }) => [id, { by }]))
    return context.json({ ok: true, models, missing: '' } satisfies PictureMakers)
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
    const model = GEN_MODELS133.find(({ id }) => id === context.req.param('model'))
    const plane = recordOf(await readJson(context))
    if (!model) return refuse(context, 404, 'UNKNOWN_MODEL', 'This model isn’t known.')
    if (!textOf(recordOf(plane.prompt).text).trim())
      return refuse(context, 400, 'INVALID_REQUEST', 'prompt is required')
    if (!server || model.surface === 'video') {
      return refuse(context, 401, 'MISSING_CREDENTIAL', `The ${model.surface} provider is not set up yet.`)
    }
    const sent = context.req.header('Idempotency-Key') ?? ''
    const id = /^[\w-]{16,80}$/.test(sent) ? sent : randomBytes(16).toString('hex')
    return context.json(present(context, orders.add(id, JSON.stringify({ ...plane, model: model.id }))))
  })

  relay.post('/api/blob', async (context) => {
    await readJson(context)
    const token = randomBytes(16).toString('hex')
    return context.json({ ok: true, token, uploadUrl: link(context, `/api/blob/${token}`) })
  })

  relay.put('/api/blob/:token', async (context) => {
    const name = await files.keep(new Uint8Array(await context.req.arrayBuffer()), true)
    if (!name) return context.json({ ok: false, error: 'This kind of file can’t be sent along.' }, 415)
    return context.json({ ok: true, url: link(context, `/gen-media/${name}`) })
  })
}
