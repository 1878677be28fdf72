/*
 * Asks the relay what a web page says about itself. A refusal, a body that is no record, an error
 * and ten seconds without an answer all end as null.
 */
import { isRecord, shape } from '#core/readers'
import { withTimeout } from '#relay/deadline'
import { relayHeaders65 } from '#relay/headers'
import { deepseekFetch76 } from '#relay/request'

/** What a web page says about itself. Without a title there is nothing to show. */
export interface Preview {
  ok: boolean
  url: string
  title: string
  description: string
  image: string
  host: string
}

const longest = 10_000

export async function fetchPreview159(address: string): Promise<Preview | null> {
  try {
    // Without this await a rejection would leave the function past the catch below.
    return await withTimeout(ask(address), longest)
  } catch {
    return null
  }
}

async function ask(address: string): Promise<Preview | null> {
  const response = await deepseekFetch76(`/preview?url=${encodeURIComponent(address)}`, { headers: relayHeaders65() })
  const body: unknown = response.ok ? await response.json() : null
  // The reader gets a real boolean for ok, whatever form the relay sent.
  return isRecord(body) ? (readPreview({ ...body, ok: Boolean(body.ok) }) ?? null) : null
}

const readPreview = shape<Preview>(() => ({ ok: false, url: '', title: '', description: '', image: '', host: '' }))
