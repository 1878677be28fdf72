import { previewHtml } from '#builder/gate/preview'
import type { BuildJob, Step } from '#builder/job/job-record'
import { randomDigits } from '#core/ids'
import { showInFrame } from '#render/sealed-frame'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What a page shows, as its user would see it. */
export interface Outline {
  title: string
  headings: string[]
  textLength: number
  textSample: string
  images: number
  ids: string[]
  /** There is a text, a picture or a control. */
  shows: boolean
  /** Nobody looks at the browser, which then draws little. */
  isHidden: boolean
}

export interface PageError {
  text: string
  /** The script that it comes from; empty where that is the page itself. */
  file: string
}

export interface Trial {
  /** Null when the page never said that it was there. */
  outline: Outline | null
  errors: PageError[]
  /** How many of the errors came before anybody did anything. */
  atStart: number
  /** Addresses that it wanted and that no page gets here. */
  refused: string[]
  /** Null when nothing was done in the page, or it went away meanwhile. */
  steps: { ok: boolean; detail: string }[] | null
  /** The frame could not be had. */
  isUnavailable?: true
}

/** A page that stands still is no proof against it: phones and busy machines are slow. */
const patience = 15_000

/**
 * Opens the project's first page, or the named one, out of sight, and does something there: the steps, or with "all"
 * whatever can be done. It has no connection, and nothing of ours.
 */
export async function openPage(
  job: BuildJob,
  todo: Step[] | 'all',
  stop?: AbortSignal,
  entry?: string,
): Promise<Trial> {
  const token = `bg20_${Date.now().toString(36)}${randomDigits(8)}`
  const page = previewHtml(job, token, { ...(entry && { entry }) })
  const trial: Trial = { outline: null, errors: [], atStart: 0, refused: [], steps: null }
  if (page === null || stop?.aborted) return { ...trial, isUnavailable: true }
  const frame = hiddenFrame()
  const listening = new AbortController()
  try {
    await new Promise<void>((done) => {
      const listen = ({ source, data }: MessageEvent<unknown>) => {
        if (source !== frame.contentWindow || !isRecord(data) || data.__vexoraBuildGate20 !== token) return
        Object.assign(trial, readNews(data))
        if (data.type === 'test-result') return done()
        trial.atStart = trial.errors.length
        // What now loads is another page, to which a button has led.
        frame.addEventListener('load', () => done(), listening)
        const test = todo === 'all' ? {} : { steps: todo }
        frame.contentWindow?.postMessage({ __vexoraBuildRun20: token, action: 'run', test }, '*')
      }
      const giveUp = () => {
        trial.isUnavailable = true
        done()
      }
      window.addEventListener('message', listen, listening)
      stop?.addEventListener('abort', () => done(), listening)
      setTimeout(done, patience)
      document.body.append(frame)
      showInFrame(frame, page, { otherwise: giveUp })
    })
  } finally {
    listening.abort()
    frame.remove()
  }
  return trial
}

/**
 * Browsers draw nothing for a frame outside the window, and a page that is drawn by its script would stay empty. So this
 * one lies in it, unseen and out of reach, also for the keys that the user types meanwhile.
 */
function hiddenFrame(): HTMLIFrameElement {
  const frame = document.createElement('iframe')
  frame.className = 'page-on-trial'
  Object.assign(frame, { title: 'Isolated project browser test', inert: true, tabIndex: -1 })
  frame.setAttribute('aria-hidden', 'true')
  Object.assign(frame.style, {
    ...{ position: 'fixed', top: '0', left: '0', width: '1280px', height: '800px', border: '0' },
    ...{ opacity: '0', pointerEvents: 'none', zIndex: '-1' },
  })
  return frame
}

/** In characters. The page may send what it likes, and a model is to read this. */
const longest = 500
const short = (value: unknown) => textOf(value).slice(0, longest)

/** It comes from a page that a model has written. */
function readNews(data: Record<string, unknown>): Partial<Trial> {
  const errors = listOf(data.errors)
    .slice(0, 20)
    .map(recordOf)
    .map(({ text, file }) => ({ text: short(text), file: decoded(short(file)) }))
  const told = { errors, refused: listOf(data.refused).slice(0, 20).map(short) }
  if (data.type === 'test-result') {
    const steps = listOf(data.steps).slice(0, 50).map(recordOf)
    return { ...told, steps: steps.map(({ ok, detail }) => ({ ok: ok === true, detail: short(detail) })) }
  }
  const texts = (list: unknown) => listOf(list).slice(0, 40).map(short)
  return {
    ...told,
    outline: {
      title: short(data.title),
      headings: texts(data.headings),
      textLength: Number(data.textLength) || 0,
      textSample: short(data.textSample),
      images: Number(data.images) || 0,
      ids: texts(data.ids),
      shows: data.shows === true,
      isHidden: data.isHidden === true,
    },
  }
}

function decoded(path: string): string {
  try {
    return decodeURI(path)
  } catch {
    return path
  }
}
