import type { Worker } from 'tesseract.js'
import { failureLog } from '#core/guard'
import { blobOf } from '#files/data-url'
import type { Letters } from '#rules/pages/which-letters'

declare const __RECOGNITION__: string

/** The languages that it knows, by what browsers call them. */
const known: Readonly<Record<string, string>> = { de: 'deu', fr: 'fra', es: 'spa', zh: 'chi_sim' }

/** English, and what stands around the picture, or else what the user reads. Each further language takes time on every picture. */
function languages(letters?: Letters): string[] {
  const own = letters ?? navigator.languages.map((name) => known[name.slice(0, 2).toLowerCase()]).find(Boolean)
  return own ? ['eng', own] : ['eng']
}

const patienceMs = { start: 60_000, picture: 40_000 }

/** Below this it has seen letters where there are none, as in the leaves of a tree. */
const leastConfidence = 55
/** In characters: as much as a page says that is worth a second look. */
const leastLines = 40

interface Following {
  signal?: AbortSignal | undefined
  /** In which the text around them is written, if they are no Western ones. */
  letters?: Letters | undefined
  /** Called with the place of each picture that is begun. */
  begin?(place: number): void
}

/** The text in each picture, from the top to the bottom; empty where there is none, or where it took too long. */
export async function textInPictures(
  pictures: readonly string[],
  { signal, letters, begin }: Following = {},
): Promise<string[]> {
  const texts = pictures.map(() => '')
  let next = 0
  const readOn = async () => {
    const reader = await start(letters, signal)
    try {
      while (next < pictures.length) {
        const place = next
        next += 1
        begin?.(place)
        texts[place] = await read(reader, pictures[place]!, signal)
      }
    } finally {
      await reader.terminate()
    }
  }
  // Two at once take half the time, and leave the device something for the rest.
  const readers = pictures.length > 1 && navigator.hardwareConcurrency > 3 ? 2 : 1
  const results = await Promise.allSettled(Array.from({ length: readers }, readOn))
  signal?.throwIfAborted()
  for (const result of results) {
    if (result.status === 'rejected') failureLog.report('Reading the text in a picture', result.reason)
  }
  return texts
}

/** Without these limits it would wait for ever when a part of it doesn't come. */
async function start(letters?: Letters, signal?: AbortSignal): Promise<Worker> {
  const { createWorker } = await import('tesseract.js')
  let fail = (_: unknown) => {}
  const failed = new Promise<never>((_, reject) => {
    fail = reject
  })
  // It may also fail when nobody waits for it any more.
  failed.catch(() => undefined)
  const ready = createWorker(languages(letters), 1, {
    workerPath: `${__RECOGNITION__}/worker.min.js`,
    corePath: `${__RECOGNITION__}/tesseract-core-simd-lstm.wasm.js`,
    langPath: __RECOGNITION__,
    gzip: false,
    // A worker made of text would have the page's rules, which allow no such program.
    workerBlobURL: false,
    cacheMethod: 'none',
    errorHandler: (error) => fail(error),
  })
  const reader = await within(patienceMs.start, Promise.race([ready, failed]), signal).catch((error) => {
    void ready.then((late) => late.terminate()).catch(() => undefined)
    throw error
  })
  // Pages that lie on their side are read too, and no blanks come between Chinese signs.
  // Without a resolution it guesses one, and tells so as an error.
  await reader.setParameters({
    preserve_interword_spaces: '1',
    tessedit_pageseg_mode: '1' as never,
    user_defined_dpi: '200',
  })
  return reader
}

async function read(reader: Worker, picture: string, signal?: AbortSignal): Promise<string> {
  // The library would take a long text apart letter by letter, and hold up the page.
  for (const rotateRadians of [0, Math.PI]) {
    const { data } = await within(patienceMs.picture, reader.recognize(blobOf(picture), { rotateRadians }), signal)
    const text = data.text.trim()
    if (data.confidence >= leastConfidence) return text
    // Lines that make no sense may stand on their head. It finds out by itself only whether a page lies on its side.
    if (text.length < leastLines) return ''
  }
  return ''
}

function within<Result>(ms: number, work: Promise<Result>, signal?: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('Text recognition took too long')), ms)
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

/** The text in one picture. Null when there is none worth the name. */
export async function ocrImage(dataUrl: string, signal?: AbortSignal): Promise<string | null> {
  const [text = ''] = await textInPictures([dataUrl], { signal })
  return text.length > 3 ? text : null
}
