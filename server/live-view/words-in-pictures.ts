import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { CDPSession } from 'playwright-core'
import type { Worker } from 'tesseract.js'
import { hash76 } from '#rules/hash'
import { replaceTags } from '#rules/html-tags'
import { keepLatest } from '#rules/keep-latest'
import { sumIn } from '#rules/money'
import { oneLine } from '#rules/text'
import { inTime } from './in-time'

/**
 * “Reading on subscribes you” may stand in a banner far above the button. No text of the page tells that, so each picture is read once, wherever it is shown, by
 * a program on this computer. That takes a twentieth of a second, and no model is asked. It may err, so what it finds can only warn.
 */
export async function wordsInPictures(session: CDPSession, inAddresses: readonly string[]): Promise<string[]> {
  await session.send('Page.enable')
  const { frameTree } = await session.send('Page.getResourceTree')
  const drawn = picturesOf(frameTree)
    .slice(0, most.pictures)
    .map(async ({ frameId, url, key, type }) => {
      if (read.has(key)) return read.get(key)
      const { content, base64Encoded } = await session.send('Page.getResourceContent', { frameId, url })
      return wordsIn(key, Buffer.from(content, base64Encoded ? 'base64' : 'utf8'), type)
    })
  const written = inAddresses.flatMap((text) => {
    const [, data = ''] = /data:image\/(?:png|jpe?g|gif|webp|avif);base64,([\w+/=]+)/.exec(text) ?? []
    return data ? wordsIn(hash76(data), Buffer.from(data, 'base64'), '') : []
  })
  const all = [...drawn, ...written.slice(0, most.pictures)].map((one) => one.catch(() => []))
  // What takes longer is there when the page is looked at next.
  const found = await Promise.all(all.map((one) => inTime(one, patience.page)))
  return found.flatMap((lines) => lines ?? [])
}

/** In milliseconds. Whoever reads has much to remember, and isn't needed for long. */
const patience = { page: 1500, idle: 60_000 }
const most = { pictures: 60, known: 1000, pixels: 30_000_000, width: 1000, bytes: 5_000_000 }
/** In pixels: no line is smaller. */
const least = { width: 70, height: 10, banner: 300 }
/** Below this it has seen letters where there are none. */
const leastConfidence = 50

/** By their addresses, at which another picture may lie by the next day. */
const read = new Map<string, Promise<string[]>>()

interface Tree {
  frame: { id: string }
  resources: {
    url: string
    type: string
    mimeType: string
    contentSize?: number
    lastModified?: number
    failed?: boolean
  }[]
  childFrames?: Tree[]
}
interface Picture {
  frameId: string
  url: string
  key: string
  type: string
}
const picturesOf = ({ frame, resources, childFrames = [] }: Tree): Picture[] => [
  ...resources.flatMap(({ url, type, mimeType, contentSize = 0, lastModified, failed }) =>
    type === 'Image' && !failed && contentSize < most.bytes
      ? { frameId: frame.id, url, key: [url, contentSize, lastModified].join(' '), type: mimeType }
      : [],
  ),
  ...childFrames.flatMap(picturesOf),
]

function wordsIn(key: string, picture: Buffer, type: string): Promise<string[]> {
  const begin = async () => {
    const texts = /svg/.test(type) ? textsIn(picture.toString()) : []
    return texts.length > 0 ? texts : recognised(picture)
  }
  const words = read.get(key) ?? begin().catch(() => [])
  read.set(key, words)
  keepLatest(read, most.known)
  return words
}

/** What is written in a drawing. Some kits make one of any markup. */
export function textsIn(drawing: string): string[] {
  const texts = drawing.matchAll(/<(text|foreignObject)\b[^<>]*>((?:(?!<\1\b).)*?)<\/\1>/gs)
  return Array.from(texts, ([, , text = '']) => oneLine(replaceTags(text, () => ' ')))
}

async function recognised(picture: Buffer): Promise<string[]> {
  const { default: sharp } = await import('sharp')
  const opened = sharp(picture, { limitInputPixels: most.pixels, failOn: 'none' })
  const { width = 0, height = 0 } = await opened.metadata()
  const isBanner = width > least.banner && width > 2 * height
  const isLarge = width > least.width && height > least.height
  // To look for letters in the leaves of a tree takes seconds.
  if (!isLarge || !(isBanner || (await isDrawn(opened.clone())))) return []
  // Small letters are read in a larger picture.
  const wide = Math.min(most.width, width < 500 ? width * 2 : width)
  const plain = await opened.flatten({ background: '#fff' }).resize({ width: wide }).greyscale().png().toBuffer()
  return inTurn(async () => {
    const { data } = await (await reader()).recognize(plain)
    return data.confidence < leastConfidence ? [] : data.text.split('\n').map(oneLine).filter(isSaying)
  })
}
const isSaying = (line: string) => /(?:\p{L}{2,}\P{L}+){2}\p{L}{2}|\p{Lo}{5}/u.test(line) || sumIn(line) !== ''

/** A photograph has thousands of colours, and letters stand on a few. */
async function isDrawn(picture: import('sharp').Sharp): Promise<boolean> {
  const small = picture.flatten({ background: '#fff' }).resize({ width: 200, kernel: 'nearest' }).removeAlpha()
  const { data, info } = await small.raw().toBuffer({ resolveWithObject: true })
  const counts = new Map<number, number>()
  for (let at = 0; at < data.length; at += info.channels) {
    const colour = (data[at]! >> 4) * 256 + (data[at + 1]! >> 4) * 16 + (data[at + 2]! >> 4)
    counts.set(colour, (counts.get(colour) ?? 0) + 1)
  }
  const first = [...counts.values()].sort((one, other) => other - one).slice(0, 3)
  return first.reduce((sum, count) => sum + count, 0) * 2 > info.width * info.height
}

let started: Promise<Worker> | undefined
let rest: NodeJS.Timeout | undefined
let last: Promise<unknown> = Promise.resolve()

function reader(): Promise<Worker> {
  started ??= (async () => {
    const { createWorker } = await import('tesseract.js')
    const letters = dirname(createRequire(import.meta.url).resolve('@tesseract.js-data/eng/package.json'))
    return createWorker('eng', 1, {
      ...{ langPath: join(letters, '4.0.0_best_int'), cacheMethod: 'none' },
      errorHandler: stop,
    })
  })()
  return started
}

function stop(): void {
  const ended = started
  started = undefined
  ended?.then((worker) => worker.terminate()).catch(() => undefined)
}

/** It reads one at a time. */
function inTurn<Found>(work: () => Promise<Found>): Promise<Found> {
  clearTimeout(rest)
  const found = last.then(work)
  last = found
    .catch(() => undefined)
    .then(() => {
      clearTimeout(rest)
      rest = setTimeout(stop, patience.idle)
      rest.unref()
    })
  return found
}
