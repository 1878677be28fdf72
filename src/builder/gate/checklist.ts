/*
 * Turns the requirements recorded on a job into a checklist whose items count as proven only when
 * quoted evidence and a usable test back them. Requirements are matched first against the job's
 * earlier checklist, and the rest go through one round of model review. Its rows, and the verdicts
 * of a second model where there is one, are paired with requirements by id and then checked
 * against the project's files in code. The result keeps the order of the requirements, with one
 * item for each.
 */
import type { Outline } from '#builder/gate/open-page'
import { safeTest, sourceEvidenceExists, type TestMode } from '#builder/gate/steps'
import {
  askForJson,
  extractReviewContext116,
  type Requirement,
  type ReviewContext,
  renderedSummary116,
} from '#builder/gate/told-to-reviewer'
import type { BuildJob, ChecklistItem } from '#builder/job/job-record'
import { hasOneModel } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { isRecord, listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

export interface Checklist {
  /** Everything that was asked for is proven. */
  pass: boolean
  items: ChecklistItem[]
  error: string
}

/** The finished project waits for this, and is handed over without it when it takes longer. */
const patienceMs = 5 * 60_000

/** What was asked for, by its place among the requirements. */
function requirementsOf({ requirements20 = [] }: BuildJob): Requirement[] {
  // The number is taken before blank claims are dropped, so ids may have gaps: of "a", " " and
  // "b", R1 and R3 remain.
  return requirements20.flatMap(({ claim, polarity }, place) => {
    const text = textOf(claim).trim()
    return text ? [{ id: `R${place + 1}`, text: polarity === 'NEGATIVE' ? `Not wanted: ${text}` : text }] : []
  })
}

export const modeOf = ({ files = {} }: BuildJob): TestMode =>
  Object.keys(files).some((path) => /\.html?$/i.test(path)) ? 'browser' : 'static'

/**
 * Has a model look for everything that was asked for, once for all of it. It has to name the words in the files and steps
 * that prove it; its mere opinion counts neither for the project nor against it. A second one looks over the first where
 * it isn't the same again.
 */
export async function planAndReviewScope(
  job: BuildJob,
  outline: Outline | null,
  stop?: AbortSignal,
): Promise<Checklist> {
  const wanted = requirementsOf(job)
  // Without this, `every` on an empty list would be true, and a job with nothing recorded would
  // pass.
  if (wanted.length === 0) {
    return { pass: false, items: [], error: 'The authorized build has no recorded scope checklist.' }
  }
  const known = knownItems(job, wanted)
  const open = wanted.filter(({ id }) => !known.has(id))
  const found = open.length > 0 ? await review(job, open, outline, stop) : { items: [], error: '' }
  // The `!` holds because `review` gives back an item for each requirement it is handed, also when
  // the model's answer can't be read.
  const items = wanted.map(({ id }) => known.get(id) ?? found.items.find((item) => item.id === id)!)
  return { pass: items.every(({ status }) => status === 'pass'), items, error: found.error }
}

/**
 * What was proven before and still stands in the files needs no model. And when a small change is made, one slow model
 * isn't asked again about all that it couldn't prove.
 */
function knownItems(job: BuildJob, wanted: readonly Requirement[]): Map<string, ChecklistItem> {
  const earlier = listOf(job.scopeChecklist20) as ChecklistItem[]
  const isSmallChange = job.jobKind20 === 'update' && hasOneModel()
  return new Map(
    wanted.flatMap(({ id, text }) => {
      const item = earlier.find((one) => one.text === text)
      // An earlier pass isn't taken on its word: its quote has to be found in the files as they
      // are now.
      const isProven = item?.status === 'pass' && sourceEvidenceExists(job, item.file, item.evidence)
      // Items are matched by text, since places shift when requirements are added or removed, and
      // so take on the present id: what was R2 and now stands first becomes R1. Whatever is left
      // out here goes back to the review.
      return item && (isProven || (isSmallChange && item.status !== 'pass')) ? [[id, { ...item, id }]] : []
    }),
  )
}

async function review(
  job: BuildJob,
  wanted: readonly Requirement[],
  outline: Outline | null,
  stop?: AbortSignal,
): Promise<Pick<Checklist, 'items' | 'error'>> {
  // One limit spans the extraction and both model calls, so five minutes is the total and not the
  // share of each.
  const limit = deadline(patienceMs, stop)
  try {
    const context = await extractReviewContext116(job, wanted, limit.signal)
    const { mode, slices, truncated } = context
    job.reviewContext116 = { mode, slices, truncated }
    const rendered = renderedSummary116(outline)
    const planned = recordOf(await askForJson(plannerPrompt(wanted, context, rendered), limit.signal)).items
    if (!Array.isArray(planned)) {
      const reason = limit.timedOut()
        ? 'Looking for it took too long, so it was not checked.'
        : 'The scope reviewer did not return a readable checklist.'
      // Each requirement still gets its item here, which the lookup in `planAndReviewScope` relies
      // on.
      return { items: wanted.map((one) => unproven(one, reason)), error: 'No readable scope checklist.' }
    }
    const checked = hasOneModel()
      ? null
      : recordOf(await askForJson(reviewerPrompt(wanted, planned, context, rendered), limit.signal)).items
    // With a single model, or an unreadable second answer, `verdicts` is null and `itemOf` goes by
    // the first review's row alone.
    const [rows, verdicts] = [byId(planned), Array.isArray(checked) ? byId(checked) : null]
    return { items: wanted.map((one) => itemOf(job, one, rows.get(one.id), verdicts?.get(one.id))), error: '' }
  } finally {
    limit.met()
  }
}

const unproven = ({ id, text }: Requirement, reason: string): ChecklistItem => ({
  ...{ id, text, status: 'uncertain', reason },
  ...{ file: '', evidence: '', testSteps: [] },
})

/** Of two rows about the same thing the later one counts; whatever else stands in the list is none. */
function byId(rows: readonly unknown[]): Map<string, Record<string, unknown>> {
  return new Map(rows.filter(isRecord).flatMap((row) => (textOf(row.id).trim() ? [[textOf(row.id).trim(), row]] : [])))
}

/**
 * Joins what the models said with what the code can check itself. A model's "fail" ends up as
 * "uncertain" with its reason, for only "pass" and "uncertain" are given out.
 */
function itemOf(
  job: BuildJob,
  wanted: Requirement,
  row: Record<string, unknown> | undefined,
  verdict: Record<string, unknown> | undefined,
): ChecklistItem {
  if (!row) return unproven(wanted, 'The review says nothing about it.')
  const [file, evidence, said] = [textOf(row.file), textOf(row.evidence), textOf(row.reason)]
  const testSteps = safeTest(row, modeOf(job), job.files)
  // The order matters, since the first doubt that applies gives the reason shown. If the second
  // review rejects a row that also has status "fail", the user reads the second review's reason.
  const doubts: [boolean, string][] = [
    [verdict !== undefined && verdict.accepted !== true, textOf(verdict?.reason) || 'A second review has doubts.'],
    [row.status !== 'pass', said || 'The review did not find it.'],
    [!sourceEvidenceExists(job, file, evidence), 'The cited source evidence does not match the delivered file.'],
    [!testSteps, 'No test for it could be made.'],
  ]
  // When no doubt applies, the empty array leaves `doubt` undefined, and that alone makes a pass.
  // Each doubt has a fallback text, so none of them can be blank.
  const [, doubt] = doubts.find(([applies]) => applies) ?? []
  return {
    ...wanted,
    ...{ file, evidence, testSteps: testSteps ?? [] },
    status: doubt === undefined ? 'pass' : 'uncertain',
    reason: doubt ?? (said || 'Checked against the authorized scope.'),
  }
}

/**
 * Shown to the model as the actions it may use. The browser ones have to keep the names of the
 * steps in harness.js, which skips a step whose action it doesn't know.
 */
const example = {
  browser: [
    { action: 'assertText', text: 'visible text' },
    { action: 'assertVisible', selector: '#id' },
    { action: 'click', selector: 'button' },
    { action: 'fill', selector: 'input', value: 'sample' },
    { action: 'assertValue', selector: 'input', value: 'sample' },
    { action: 'assertHidden', selector: '.notice' },
    { action: 'wait', ms: 250 },
  ],
  static: [
    { action: 'assertFileExists', path: 'README.md' },
    { action: 'assertFileContains', path: 'README.md', text: 'Install' },
    { action: 'assertJsonValid', path: 'package.json' },
    { action: 'assertMarkdownHeading', path: 'README.md', text: 'Usage' },
  ],
}

/**
 * A chunked context is represented by its extracted facts, any other by the files. The heading in
 * `plannerPrompt` makes the same distinction and has to change along with this.
 */
const materialOf = ({ mode, facts, files }: ReviewContext) => JSON.stringify(mode === 'chunked' ? facts : files)

function plannerPrompt(wanted: readonly Requirement[], context: ReviewContext, rendered: string): string {
  // The rendered summary decides only when the context carries no files. Files without an HTML
  // page among them already give false, and `??` leaves that as it is.
  const isPage = context.files?.some(({ path }) => /\.html?$/i.test(path)) ?? !rendered.startsWith('No ')
  const row = {
    ...{ id: 'R1', status: 'pass|fail|uncertain', file: 'relative/path', evidence: 'exact source substring' },
    ...{ reason: 'short', test: { steps: isPage ? example.browser : example.static } },
  }
  const heading =
    context.mode === 'chunked'
      ? 'CHECKED FACTS (extracted slice by slice from the full project and verified by a checker — cite the file each fact came from):'
      : 'PROJECT FILES:'
  // The answer has to keep this shape: `review` reads `items`, and `itemOf` takes `file`,
  // `evidence`, `status` and `reason` from each row.
  return `Review this finished project against the exact scope below.
Create one checklist row for every requirement, with the same id.
For each row, inspect the source and give a short exact evidence quote from a named file, an honest status (pass/fail/uncertain), and executable acceptance test steps.
Return JSON only: ${JSON.stringify({ items: [row] })}
${
  isPage
    ? 'The page is opened anew for each row, with nothing stored. Use only the actions of the example, as few as prove it, at most 8.'
    : 'Use only the actions of the example, with relative file paths and exact expected text.'
}
Write "reason" in the language of the requirements.
Never use network or change anything outside the project.
If a requirement cannot be tested safely in the available test lane, set status to uncertain and give no test.
Never claim a comment alone proves behavior.

AUTHORIZED REQUIREMENTS:
${JSON.stringify(wanted)}

RENDERED OUTPUT:
${rendered}

${heading}
${materialOf(context)}`
}

function reviewerPrompt(
  wanted: readonly Requirement[],
  planned: readonly unknown[],
  context: ReviewContext,
  rendered: string,
): string {
  // Of each answer only `id`, `accepted` and `reason` are used, and anything but a literal true in
  // `accepted` counts as a doubt.
  return `Independently cross-check the proposed acceptance checklist against the exact authorized requirements and source files.
Reject missing/duplicate requirements, unsupported evidence, and unsafe or irrelevant tests.
Return JSON only: {"items": [{"id": "R1", "accepted": true, "reason": "short"}]}
Every requirement id must appear exactly once.

RENDERED OUTPUT (what the finished page actually shows when opened — a requirement about visible content must match this, not just the source):
${rendered}

REQUIREMENTS:
${JSON.stringify(wanted)}

PROPOSED CHECKLIST:
${JSON.stringify(planned)}

SOURCE:
${materialOf(context)}`
}
