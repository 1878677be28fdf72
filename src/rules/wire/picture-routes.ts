/** What the relay takes and gives where pictures and videos are made. */

/** GET `/api/generate`: the models of pictures and videos that something is there for, by their ids. */
export interface PictureMakers {
  ok: true
  /** Who makes it, and with which model where it is another one: a server at home has its own. */
  models: Record<string, { by: string; model: string; isOwn: boolean }>
  servers: Record<'image' | 'video', PictureMaker>
}

/** What makes pictures, or videos. */
export interface PictureMaker {
  /** For people: why nothing makes them. Empty when something does. */
  missing: string
  /** Its host. Empty where there is none. */
  address: string
  hasKey: boolean
  refusesKey?: boolean
  /** When its key was typed on the page. */
  since?: number | undefined
}

/** POST `/gen-media/drop` takes `{names}` of files and takes them away; for two days `/gen-media/back` brings them back. */

/**
 * POST `/api/generate/MODEL` and the `statusUrl` that it gives: how an order stands. With the same `Idempotency-Key` it
 * stays the same order. DELETE of its `statusUrl` ends it.
 */
export type GenerationState =
  | { status: 'queued' | 'processing'; statusUrl: string }
  | { status: 'completed'; images?: { url: string }[]; video?: string }
  | { status: 'failed' | 'nsfw' | 'canceled'; error?: string }

export interface GenerationFailed {
  error: { code: string; reason: string }
}
