/*
 * Prepares what a model is told about a project when it reviews it: source, facts drawn from the
 * source, or words about the opened page. Up to a certain size, or where there is one model, the
 * source goes along in a single piece. Beyond that it is cut into slices, the model is asked about
 * each in turn, and one more call checks the facts gathered. Binary files are left out of both
 * ways.
 */
import type { Outline } from '#builder/gate/open-page'
import type { BuildJob } from '#builder/job/job-record'
import { buildCall } from '#builder/write/ask-model'
import { buildSys20 } from '#builder/write/system-text'
import { hasOneModel } from '#models/small-calls'
import { parseModelJson } from '#rules/answers/replies'
import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** In characters. A model at home reads some hundred of them a second. */
const mostSource = 24_000
const mostForOneModel = 12_000
const leastOfFile = 1200
const sliceLength = 8000
/**
 * With 8000 characters to a slice, at most 128,000 are read, at the price of one call for each
 * slice and one for the check.
 */
const mostSlices = 16

export interface Requirement {
  id: string
  text: string
}

interface Fact {
  path?: string
  fact: string
}

/**
 * `files` comes with 'single-pass' and `facts` with 'chunked'; in the first case `slices` is 0.
 */
export interface ReviewContext {
  mode: 'single-pass' | 'chunked'
  files?: { path: string; content: string }[]
  facts?: Fact[]
  slices: number
  truncated: boolean
}

const textFiles = ({ files = {}, binaryFiles116 = {} }: BuildJob) =>
  Object.entries(files).filter(([path]) => !Object.hasOwn(binaryFiles116, path))

/** All files, the long ones without their middle. */
export function sourceBundle(job: BuildJob, most: number = mostSource): { path: string; content: string }[] {
  const files = textFiles(job)
  // Each file gets an equal share, but not less than 1200 characters. With many files the whole
  // can therefore outgrow `most`: 30 files would get 800 each of 24,000, are raised to 1200, and
  // may come to 36,000.
  const each = Math.max(leastOfFile, Math.floor(most / Math.max(1, files.length)))
  return files.map(([path, text]) => {
    const content = textOf(text)
    if (content.length <= each) return { path, content }
    // The beginning gets 65 parts in a hundred, the end 35. With a share of 6000, a file of 10,000
    // keeps its first 3900 and its last 2100 characters; the note between them comes on top.
    const [head, tail] = [content.slice(0, Math.floor(0.65 * each)), content.slice(-Math.floor(0.35 * each))]
    return { path, content: `${head}\n/* …middle omitted from reviewer context… */\n${tail}` }
  })
}

/**
 * What a reviewer reads of a project. Of a large one, the facts are gathered piece by piece and checked, but only where
 * that is a matter of seconds: the one model of a user at home would be at it for an hour.
 */
export async function extractReviewContext116(
  job: BuildJob,
  wanted: readonly Requirement[],
  stop?: AbortSignal,
): Promise<ReviewContext> {
  const size = textFiles(job).reduce((sum, [, text]) => sum + textOf(text).length, 0)
  if (size <= mostSource || hasOneModel()) {
    const most = hasOneModel() ? mostForOneModel : mostSource
    return { mode: 'single-pass', files: sourceBundle(job, most), slices: 0, truncated: size > most }
  }
  const all = textFiles(job).flatMap(([path, text]) => slicesOf(path, textOf(text)))
  // Slices are taken in the order of the files, so what is left out of a very large project is its
  // last files.
  const slices = all.slice(0, mostSlices)
  const facts: Fact[] = []
  for (const slice of slices) {
    const found = recordOf(await askForJson(extractPrompt(slice, wanted), stop))
    // The path is that of the slice which was asked about, not one that the model names.
    facts.push(...listOf(found.facts).map((fact) => ({ path: slice.path, fact: textOf(fact) })))
  }
  const { checked } = recordOf(await askForJson(checkPrompt(facts, wanted), stop))
  // Without a list from the check, the facts stay as they were gathered. With one, only a
  // `supported` that is exactly false drops a fact, so a missing field keeps it. Facts that went
  // through the check are in the checker's wording and no longer carry a path of their own.
  const kept = Array.isArray(checked)
    ? checked.map(recordOf).flatMap(({ fact, supported }) => (supported === false ? [] : [{ fact: textOf(fact) }]))
    : facts
  return { mode: 'chunked', facts: kept, slices: slices.length, truncated: all.length > slices.length }
}

interface Slice {
  path: string
  index: number
  text: string
}

function slicesOf(path: string, text: string): Slice[] {
  // 17,000 characters give slices of 8000, 8000 and 1000, numbered from 1. An empty file gives
  // none and costs no call.
  return Array.from({ length: Math.ceil(text.length / sliceLength) }, (_, place) => ({
    path,
    index: place + 1,
    text: text.slice(place * sliceLength, (place + 1) * sliceLength),
  }))
}

const extractPrompt = ({ path, index, text }: Slice, wanted: readonly Requirement[]) =>
  `Extract the facts from this code slice that bear on the authorized requirements below.
Return JSON only: {"facts": ["short exact fact with file and line context"]}
If nothing bears on the requirements, return {"facts": []}

REQUIREMENTS:
${JSON.stringify(wanted)}

FILE: ${path} (slice ${index})
${text}`

const checkPrompt = (facts: readonly Fact[], wanted: readonly Requirement[]) =>
  `Check these extracted facts against the authorized requirements.
Return JSON only: {"checked": [{"fact": "...", "supported": true, "reason": "short"}]}
A fact is supported only when it is stated in the source slice it cites.

REQUIREMENTS:
${JSON.stringify(wanted)}

FACTS:
${JSON.stringify(facts)}`

/** Null when there was no answer, or none that can be read. */
export async function askForJson(prompt: string, stop?: AbortSignal): Promise<unknown> {
  // Once the user has stopped, the remaining slices and the check run through without asking the
  // model.
  if (stop?.aborted) return null
  return parseModelJson(await buildCall(prompt, buildSys20(), stop).catch(() => ''))
}

/** What the page shows, for somebody who can't see it. */
export function renderedSummary116(outline: Outline | null | undefined): string {
  if (!outline) return 'No rendered capture was taken.'
  const { title, textLength, images, headings, textSample } = outline
  // An empty list of headings joins to an empty text, which `||` turns into 'none'.
  const counts = `${textLength} chars of visible text, ${images} images, headings: ${headings.join(' | ') || 'none'}`
  return `The opened page — title "${title}", ${counts}. It begins: ${textSample || '(no text)'}`
}
