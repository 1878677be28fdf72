import type { Context } from 'hono'

/** The request's JSON, or undefined when it has none that can be read. */
export async function readJson(context: Context): Promise<unknown> {
  try {
    return await context.req.json()
  } catch {
    return undefined
  }
}
