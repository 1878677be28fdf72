/*
 * Turns a prompt, and pictures to work from if there are some, into the bytes of one picture. The
 * order goes out as JSON or, with references, first as a form. A refusal that names an optional
 * field changes the shared `fields` and leads to another order, twice at most. The last answer
 * then holds the bytes themselves or an address to fetch them from.
 */
import { randomInt } from 'node:crypto'
import { listOf, recordOf } from '#rules/record'
import type { Size } from '#studio/types'
import type { Fetched } from '../outside/guarded'
import type { SentFile } from './files'
import { ask, form, json, type Maker, NotMade, nameOf, patience, refusal, refusedField } from './maker'

export interface WantedPicture {
  prompt: string
  size: Size
  /** Of the server. Empty: its only one. */
  model: string
  /** Pictures to work from. */
  references: SentFile[]
}

/** The picture, or a sentence that says why there is none. Never asked twice for what may have been made. */
export async function makePicture(maker: Maker, wanted: WantedPicture, signal: AbortSignal): Promise<Buffer> {
  const { model, prompt, size, references } = wanted
  // Without a seed, this server makes the same picture each time.
  const seed = /^sd-cpp/.test(model) ? `<sd_cpp_extra_args>{"seed":${randomInt(2 ** 31)}}</sd_cpp_extra_args>` : ''
  // Both kinds of order read this object when they are sent, so what the loop below changes or
  // deletes holds for the next one.
  const fields: Record<string, unknown> = {
    ...(model && { model }),
    prompt: prompt + seed,
    n: 1,
    size: `${sixteenth(size.width)}x${sixteenth(size.height)}`,
  }
  const options = { method: 'POST', milliseconds: maker.isOwn ? patience.own : patience.provider, signal } as const
  const inWords = (more: object = {}) => {
    const headers = { 'Content-Type': 'application/json' }
    return ask(maker, '/images/generations', { ...options, headers, body: JSON.stringify({ ...fields, ...more }) })
  }
  const once = async () => {
    if (references.length === 0) return inWords()
    const files = references.map((file) => ({ ...file, name: 'image[]' }))
    const answer = await ask(maker, '/images/edits', { ...options, ...form(fields, files) })
    // These statuses tell that the server has no such interface, so nothing was made and the same
    // order may go out as JSON, with the references in base64.
    const isUnknown = [404, 405, 501].includes(answer.status)
    return isUnknown ? inWords({ ref_images: references.map(({ bytes }) => bytes.toString('base64')) }) : answer
  }

  let answer = await once()
  // Each server knows other sizes and fields.
  for (const _ of [1, 2]) {
    const field = refusedField(answer, fields)
    if (!field) break
    // A size has two chances: 1344x768 is refused and becomes 1536x1024; if that is refused too,
    // the field goes and the server chooses.
    if (field === 'size' && !usualSizes.includes(fields.size as string)) fields.size = usualSize(size)
    else delete fields[field]
    answer = await once()
  }
  if (answer.status !== 200 || answer.trouble) throw refusal(maker, model, answer)
  return pictureIn(maker, answer, signal)
}

/**
 * Rounds to the nearest multiple of 16, but not below 64: 1000 gives 1008, and 20 gives 64.
 */
export const sixteenth = (length: number): number => Math.max(64, Math.round(length / 16) * 16)
const usualSizes = ['1024x1024', '1536x1024', '1024x1536']

function usualSize({ width, height }: Size): string {
  return usualSizes[width === height ? 0 : width > height ? 1 : 2]!
}

async function pictureIn(maker: Maker, answer: Fetched, signal: AbortSignal): Promise<Buffer> {
  const picture = await fileIn(maker, recordOf(listOf(recordOf(json(answer)).data)[0]), signal)
  if (!picture) throw new NotMade(`${nameOf(maker)} has answered without a picture.`)
  return picture
}

/** Servers put a file into their answer, or say where it lies. */
export async function fileIn(
  maker: Maker,
  { b64_json: inside, url }: Record<string, unknown>,
  signal: AbortSignal,
): Promise<Buffer | null> {
  if (typeof inside === 'string' && inside) return Buffer.from(inside.replace(/^data:[^,]*,/, ''), 'base64')
  // Null means that no file is told of here, so a caller can look elsewhere. A file that is told
  // of but can't be fetched throws instead.
  if (typeof url !== 'string' || !url) return null
  if (url.startsWith('data:')) return Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
  // A relative address counts from the maker's own. `ask` adds the key just where the origin is
  // the same.
  const fetched = await ask(maker, new URL(url, maker.url).href, { signal })
  if (fetched.status === 200 && !fetched.truncated) return fetched.body
  throw new NotMade(`${nameOf(maker)} has made it and doesn’t hand it over.`)
}
