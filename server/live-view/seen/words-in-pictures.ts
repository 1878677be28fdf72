import { createHash } from 'node:crypto'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Frame, Page, Response } from 'playwright-core'
import type { Worker } from 'tesseract.js'
import { replaceTags } from '#rules/html-tags'
import { keepLatest } from '#rules/keep-latest'
import { sumIn } from '#rules/money'
import { letters as lettersOf } from '#rules/pages/read-request'
import type { Letters } from '#rules/pages/which-letters'
import { oneLine } from '#rules/text'
import { inTime } from '../in-time'

/**
 * “Reading on subscribes you” may stand in a banner far above the button. No text of the page tells that, so each picture is read once, wherever it is shown, by
 * a program on this computer. That takes a twentieth of a second, and no model is asked. It may err, so what it finds can only warn. `texts` are all that the
 * browser tells of a page, among them the addresses of what it shows, and `letters` those that it is written in, if they are no Western ones. Null for each
 * that takes longer: it is there when the page is looked at next.
 */
export async function wordsInPictures(
  page: Page | Frame,
  texts: readonly string[],
  letters?: Letters,
  milliseconds: number = patience.page,
): Promise<(string[] | null)[]> {
  const came = [...(shownBy.get(page) ?? [])].slice(-most.pictures).map((one) => {
    const known = readOf.get(one)
    // Its page may have said only then in which letters it is written.
    if (known && known.letters === letters) return known.words
    const words = one.body().then((body) => wordsOf(body, one.headers()['content-type'], letters))
    readOf.set(one, { letters, words })
    return words
  })
  // A picture may stand in its own address, also where only a script has that.
  const written = texts.flatMap((text) => {
    const [, type, data = ''] = /data:image\/(png|jpe?g|gif|webp|avif|svg\+xml);base64,([\w+/=]+)/.exec(text) ?? []
    return data ? wordsOf(Buffer.from(data, 'base64'), type, letters) : []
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
const leastConfidence = { english: 50, others: 65 }
/** By so much it is surer of other letters than of English where they are no English ones. */
const surer = 10

const shownBy = new WeakMap<Page | Frame, Set<Response>>()
const readOf = new WeakMap<Response, { letters: Letters | undefined; words: Promise<string[]> }>()
/** By what is in them: many pages show the same. */
const read = new Map<string, Promise<string[]>>()

function wordsOf(picture: Buffer, type = '', letters?: Letters): Promise<string[]> {
  const key = `${letters} ${createHash('sha1').update(picture).digest('base64')}`
  const begin = async () => {
    const texts = /svg/.test(type) ? textsIn(picture.toString()) : []
    // Much is drawn there letter by letter, or as a mere outline.
    const known = lettersOf(texts.join(''))
    const isKnown = (line: string) =>
      line.split(/\s+/).some((word) => word.length > 3 && known.includes(lettersOf(word)))
    return [...texts, ...(await recognised(picture, letters)).filter((line) => !isKnown(line) || !texts.some(isSaying))]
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

async function recognised(picture: Buffer, letters?: Letters): Promise<string[]> {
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
    // A white frame around a dark picture would hide what is written there.
    .extend({ ...edge, extendWith: 'copy' })
    .greyscale()
    .png()
    .toBuffer()
  return inTurn(async () => {
    const readAs = async (name: Letters | 'eng') => (await (await reader(name)).recognize(plain)).data
    // Many a banner is English wherever it is shown.
    const [english, own] = await Promise.all([readAs('eng'), letters && readAs(letters)])
    const isOwn = own && own.confidence > english.confidence + surer
    const { confidence, text } = isOwn ? own : english
    const least = isOwn ? leastConfidence.others : leastConfidence.english
    // A Greek “μ” is taken for the sign of a millionth.
    return confidence < least ? [] : text.normalize('NFKC').split('\n').map(oneLine).filter(isSaying)
  })
}
/** Mere strokes are taken for single letters. */
const isSaying = (line: string) =>
  /[\p{L}\p{M}]{4}|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]{2}/u.test(line) ||
  sumIn(line) !== ''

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

/** One for each kind of letters. */
const started = new Map<string, Promise<Worker>>()
let rest: NodeJS.Timeout | undefined
let last: Promise<unknown> = Promise.resolve()

function reader(name: Letters | 'eng'): Promise<Worker> {
  const begin = async () => {
    const { createWorker } = await import('tesseract.js')
    const letters = dirname(createRequire(import.meta.url).resolve(`@tesseract.js-data/${name}/package.json`))
    const worker = await createWorker(name, 1, {
      ...{ langPath: join(letters, '4.0.0_best_int'), cacheMethod: 'none' },
      errorHandler: stop,
    })
    // Otherwise blanks come between their signs. Elsewhere this would take those between words away.
    if (name === 'chi_sim' || name === 'jpn') await worker.setParameters({ preserve_interword_spaces: '1' })
    return worker
  }
  const worker = started.get(name) ?? begin()
  started.set(name, worker)
  return worker
}

function stop(): void {
  for (const one of started.values()) one.then((worker) => worker.terminate()).catch(() => undefined)
  started.clear()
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
