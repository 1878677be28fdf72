import type { Context, MiddlewareHandler } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { showsToken } from '../entry'
import type { Ground } from './ground'

/** The request's JSON, or undefined when it has none that can be read. */
export async function readJson(context: Context): Promise<unknown> {
  try {
    return await context.req.json()
  } catch {
    return undefined
  }
}

const MB = 1024 * 1024
const ofStrangers = 0.1 * MB

/** Whole chats and their backup may be larger than the rest. The first row that fits holds. */
const ofOurPages: readonly [path: RegExp, bytes: number, code?: string][] = [
  [/\/history\//, 64 * MB],
  [/\/share$/, 16 * MB],
  [/\/hosted-builds(?:\/|$)/, 64 * MB, 'too_large_for_worker'],
  // The app has words of its own for files that are too large for a service.
  [/\/connectors\/upload$/, 32 * MB, 'request_too_large'],
  // 25 MB in Base64.
  [/\/live-view\/upload$/, 36 * MB],
  // A video that is sent along with an order.
  [/\/api\/blob\//, 100 * MB],
  [/./, 32 * MB],
]

/** No request can fill the memory, and whoever shows neither token nor key may send next to nothing. */
export function withinLimits({ token, keys }: Pick<Ground, 'token' | 'keys'>): MiddlewareHandler {
  return (context, next) => {
    const isOurs = showsToken(context, token) || keys.shownIn(context) !== null
    const [, ofPages, code] = ofOurPages.find(([path]) => path.test(context.req.path))!
    const maxSize = isOurs ? ofPages : ofStrangers
    const most = isOurs ? `${maxSize / MB} MB` : '100 KB without a client token'
    const error = code ?? `This is too large: the server takes up to ${most} here.`
    return bodyLimit({ maxSize, onError: (refused) => refused.json({ ok: false, error }, 413) })(context, next)
  }
}
