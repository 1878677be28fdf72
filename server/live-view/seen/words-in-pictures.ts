import { createHash } from 'node:crypto'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Frame, Page, Response } from 'playwright-core'
import type { Worker } from 'tesseract.js'
import { replaceTags } from '#rules/html-tags'
import { keepLatest } from '#rules/keep-latest'
import { sumIn } from '#rules/money'
import { letters as lettersOf } from '#rules/pages/read-request'
import { oneLine } from '#rules/text'
import { inTime } from '../in-time'

/**
 * “Reading on subscribes you” may stand in a banner far above the button. No text of the page tells that, so each picture is read once, wherever it is shown, by
 * a program on this computer. That takes a twentieth of a second, and no model is asked. It may err, so what it finds can only warn. `texts` are all that the
 * browser tells of a page, among them the addresses of what it shows. Null for each that takes longer: it is there when the page is looked at next.
 */
export async function wordsInPictures(
  page: Page | Frame,
  texts: readonly string[],
  milliseconds: number = patience.page,
): Promise<(string[] | null)[]> {
  const came = [...(shownBy.get(page) ?? [])].slice(-most.pictures).map((one) => {
    const words = readOf.get(one) ?? one.body().then((body) => wordsOf(body, one.headers()['content-type']))
    readOf.set(one, words)
    return words
  })
  // A picture may stand in its own address, also where only a script has that.
  const written = texts.flatMap((text) => {
    const [, type, data = ''] = /data:image\/(png|jpe?g|gif|webp|avif|svg\+xml);base64,([\w+/=]+)/.exec(text) ?? []
    return data ? wordsOf(Buffer.from(data, 'base64'), type) : []
  })
  const all = [...came, ...written.slice(0, most.pictures)].map((one) => one.catch(() => []))
  return Promise.all(all.map((one) => inTime(one, milliseconds)))
}

/** Its page has just got this, be it to paint it somewhere. It is read only once somebody reads that page. */
export function notePicture(page: Page, response: Response): void {
  const request = response.request()
  if (request.isNavigationRequest() && request.frame() === page.mainFrame()) shownBy.delete(page)
  const isPicture = request.resourceType() === 'image' && /^image\//.test(response.headers()['content-type'] ?? '')
  if (isPicture && response.ok()) shownBy.set(page, (shownBy.get(page) ?? new Set()).add(response))
}

/** In milliseconds. Whoever reads has much to remember, and isn't needed for long. */
const patience = { page: 1500, idle: 60_000 }
const most = { pictures: 300, known: 1000, pixels: 30_000_000, turns: 6, width: 1000 }
/** In pixels: no line is smaller. */
const least = { width: 70, height: 10, banner: 300 }
/** Below this it has seen letters where there are none. */
const leastConfidence = 50

const shownBy = new WeakMap<Page | Frame, Set<Response>>()
const readOf = new WeakMap<Response, Promise<string[]>>()
/** By what is in them: many pages show the same. */
const read = new Map<string, Promise<string[]>>()

function wordsOf(picture: Buffer, type = ''): Promise<string[]> {
  const key = createHash('sha1').update(picture).digest('base64')
  const begin = async () => {
    const texts = /svg/.test(type) ? textsIn(picture.toString()) : []
    // Much is drawn there letter by letter, or as a mere outline.
    const known = lettersOf(texts.join(''))
    const isKnown = (line: string) =>
      line.split(/\s+/).some((word) => word.length > 3 && known.includes(lettersOf(word)))
    return [...texts, ...(await recognised(picture)).filter((line) => !isKnown(line) || !texts.some(isSaying))]
  }
  const words = read.get(key) ?? begin()
  read.set(key, words)
  keepLatest(read, most.known)
  return words
}

/** What is written in a drawing. Some kits make one of any markup. */
export function textsIn(drawing: string): string[] {
  const texts = drawing.matchAll(/<(text|foreignObject)\b[^<>]*>((?:(?!<\1\b).)*?)<\/\1>/gs)
  // A part of a line that has no place of its own follows at once, be it a single letter.
  const between = (tag: string) => (/^<\/?tspan>$/.test(tag) ? '' : ' ')
  return Array.from(texts, ([, , text = '']) => oneLine(replaceTags(text, between)))
}

async function recognised(picture: Buffer): Promise<string[]> {
  const { default: sharp } = await import('sharp')
  const how = { limitInputPixels: most.pixels, failOn: 'none' } as const
  const { width = 0, height = 0, pages = 1 } = await sharp(picture, how).metadata()
  // Of one that moves all pictures lie below each other.
  const opened = sharp(picture, { ...how, pages: Math.min(pages, most.turns) })
  const isBanner = width > least.banner && width > 2 * height
  const isLarge = width > least.width && height > least.height
  // To look for letters in the leaves of a tree takes seconds.
  if (!isLarge || !(isBanner || (await isDrawn(opened.clone())))) return []
  // Small letters are read in a larger picture, and those at its very edge with some room around them.
  const wide = Math.min(most.width, width < 500 ? width * 2 : width)
  const edge = { top: least.height, bottom: least.height, left: least.height, right: least.height }
  const plain = await opened
    .flatten({ background: '#fff' })
    .resize({ width: wide })
    .extend({ ...edge, background: '#fff' })
    .greyscale()
    .png()
    .toBuffer()
  return inTurn(async () => {
    const { data } = await (await reader()).recognize(plain)
    return data.confidence < leastConfidence ? [] : data.text.split('\n').map(oneLine).filter(isSaying)
  })
}
/** Mere strokes are taken for single letters. */
const isSaying = (line: string) => /\p{L}{4}|\p{Lo}{2}/u.test(line) || sumIn(line) !== ''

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
