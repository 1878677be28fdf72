import type { PDFDocumentLoadingTask } from 'pdfjs-dist'
import type { DocumentInitParameters } from 'pdfjs-dist/types/src/display/api'

/**
 * Heavy libraries, each brought in by the first who needs it: `if (await loadZipReader20()) libraries.zip!.unzip(…)`.
 * The site serves them all.
 */
export const libraries: {
  pdf?: typeof import('pdfjs-dist')
  highlighter?: typeof import('highlight.js/lib/core')['default']
  diagrams?: typeof import('mermaid')['default']
  charts?: typeof import('chart.js')['Chart']
  maths?: typeof import('katex')['default']
  zip?: typeof import('fflate')
} = {}

const patienceMs = 10_000

export const loadPdfReader: () => Promise<boolean> = onFirstUse('pdf', async () => {
  const [pdf, { default: worker }] = await Promise.all([
    import('pdfjs-dist'),
    import('pdfjs-dist/build/pdf.worker.min.mjs?url'),
  ])
  pdf.GlobalWorkerOptions.workerSrc = worker
  return pdf
})

/** Opens a PDF. At the end the task is destroyed, else the file stays in memory. */
export function openPdf(
  pdf: typeof import('pdfjs-dist'),
  data: Uint8Array<ArrayBuffer>,
  more: DocumentInitParameters = {},
): PDFDocumentLoadingTask {
  // What it finds odd in a file is no news for a user.
  const verbosity = pdf.VerbosityLevel.ERRORS
  return pdf.getDocument({ data, BinaryDataFactory: PartsOfReader, useWorkerFetch: false, verbosity, ...more })
}

class PartsOfReader {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const { pdfParts } = await import('#files/pdf/reader-parts')
    const address = Object.entries(pdfParts).find(([path]) => path.endsWith(`/${filename}`))?.[1]
    const answer = address ? await fetch(address) : null
    if (!answer?.ok) throw new Error(`The PDF reader has no "${filename}"`)
    return new Uint8Array(await answer.arrayBuffer())
  }
}

export const loadHighlighter76: () => Promise<boolean> = onFirstUse('highlighter', async () => {
  const [{ default: highlighter }, languages] = await Promise.all([
    import('highlight.js/lib/core'),
    import('#files/code-languages'),
  ])
  for (const [name, language] of Object.entries(languages)) {
    highlighter.registerLanguage(name, language)
    // All at once take a phone a quarter of a second, in the middle of an answer.
    await new Promise((next) => setTimeout(next))
  }
  return highlighter
})

export const loadMaths: () => Promise<boolean> = onFirstUse('maths', async () => (await import('katex')).default)

export const loadDiagramRenderer68: () => Promise<boolean> = onFirstUse(
  'diagrams',
  async () => (await import('mermaid')).default,
)

export const loadChart68: () => Promise<boolean> = onFirstUse('charts', async () => {
  // Named one by one, so that the build leaves out the kinds of charts that nobody draws.
  const { BarController, BarElement, CategoryScale, Chart, Legend, LinearScale, Title, Tooltip } = await import(
    'chart.js'
  )
  Chart.register(BarController, BarElement, CategoryScale, LinearScale, Legend, Title, Tooltip)
  return Chart
})

/** The one that tries again after a failure: without it a file can't be opened at all. */
export async function loadZipReader20(): Promise<boolean> {
  try {
    libraries.zip ??= await import('fflate')
  } catch {
    // The caller says what could not be done.
  }
  return Boolean(libraries.zip)
}

type Libraries = typeof libraries

/** Whoever comes while it loads waits with the first; nobody waits longer than a moment. */
function onFirstUse<Name extends keyof Libraries>(
  name: Name,
  load: () => Promise<NonNullable<Libraries[Name]>>,
): () => Promise<boolean> {
  let loading: Promise<boolean> | undefined
  const begin = () => {
    const arrival = load().then(
      (library) => {
        libraries[name] = library
      },
      () => undefined,
    )
    const limit = new Promise<void>((enough) => setTimeout(enough, patienceMs))
    return Promise.race([arrival, limit]).then(() => Boolean(libraries[name]))
  }
  return async () => {
    if (libraries[name]) return true
    loading ??= begin()
    return loading
  }
}
