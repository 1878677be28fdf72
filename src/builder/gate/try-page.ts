import { isPutTogether } from '#builder/check/programs'
import type { BadFile } from '#builder/check/repair-pool'
import { hostedEntry75 } from '#builder/delivery/single-page'
import { openPage, type PageError, type Trial } from '#builder/gate/open-page'
import type { BuildJob, ChecklistItem, LaneResult } from '#builder/job/job-record'
import { readDeviceText, removeDevice, writeDeviceText } from '#core/device-store'
import { textOf } from '#rules/text'
import { isUnreached } from '#rules/wire/unreached'

/** What only the sealed frame denies: the same page may be sound where its user opens it. */
const onlyHere = /^(?:Security|NotAllowed|NotSupported|Network|Abort|NotFound)Error\b|dynamically imported/i
const harmless = /^ResizeObserver loop/
/** After a click these are mistakes of the page, whatever was typed into it before. */
const always = /^ReferenceError\b|is not a (?:function|constructor)\b/

export interface PageResult {
  lane: LaneResult
  trial: Trial | null
  /** What a model could mend. */
  bad: BadFile[]
}

const lane = (status: LaneResult['status'], reason = '', fault?: string): LaneResult => ({
  status,
  items: [],
  reason,
  ...(fault && { fault }),
})

/** Why the page can't be opened as it stands in its file. Empty where it can. */
function waitsFor({ files = {} }: BuildJob, entry: string): string {
  const text = textOf(files[entry])
  if (/\{%|<[%?]/.test(text) || /(?:^|\/)(?:templates|views)\//.test(entry)) {
    return 'The page is filled in by its server, so it was not opened by itself.'
  }
  return isPutTogether(files)
    ? 'The page has to be put together first (npm run build), so it was not opened by itself.'
    : ''
}

const onTrial = 'vexora_page_on_trial'

/** Opens the project's page, types something everywhere and presses each button. No model is needed for that. */
export async function tryPage(job: BuildJob, stop?: AbortSignal): Promise<PageResult> {
  const entry = hostedEntry75(job)
  if (!entry) return { lane: lane('not-applicable', 'This project has no browser page.'), trial: null, bad: [] }
  const obstacle = waitsFor(job, entry)
  if (obstacle) return { lane: lane('not-run', obstacle), trial: null, bad: [] }
  // Where a frame shares the window's process, a page that never ends its work holds up the app, until it is reloaded.
  if (readDeviceText(onTrial) === job.jobId20) {
    removeDevice(onTrial)
    const result = lane('not-run', 'The page held up the browser, so it was not tried again.')
    return { lane: { ...result, isSilent: true }, trial: null, bad: [] }
  }
  const forget = () => removeDevice(onTrial)
  writeDeviceText(onTrial, job.jobId20 ?? '')
  // A page that hangs doesn't hear it, and one that is merely closed has held up nothing.
  addEventListener('pagehide', forget)
  try {
    const trial = await openPage(job, 'all', stop)
    const { result, error } = judge(trial)
    if (result.isSilent && !stop?.aborted) return { lane: result, trial, bad: endless(job, entry) }
    const bad = error ? [faultOf(job, entry, error, trial)] : await faultsBehind(job, entry, stop)
    return { lane: result, trial, bad }
  } finally {
    removeEventListener('pagehide', forget)
    forget()
  }
}

const mostPages = 6

/** The other pages of a site. What fails there is mended, and holds up nothing. */
async function faultsBehind(job: BuildJob, entry: string, stop?: AbortSignal): Promise<BadFile[]> {
  const { files = {} } = job
  const others = Object.keys(files).filter(
    (path) => path !== entry && /\.html?$/i.test(path) && /<script\b/i.test(textOf(files[path])),
  )
  const bad: BadFile[] = []
  for (const path of others.slice(0, mostPages)) {
    if (stop?.aborted) break
    const trial = await openPage(job, 'all', stop, path)
    const { error } = judge(trial)
    if (error) bad.push({ ...faultOf(job, path, error, trial), isSlight: true })
  }
  return bad
}

function judge(trial: Trial): { result: LaneResult; error?: PageError } {
  const { outline, refused, isUnavailable } = trial
  const errors = trial.errors.filter(({ text }) => !harmless.test(text))
  if (isUnavailable) return { result: lane('not-run', 'The isolated browser workspace is unavailable.') }
  if (!outline) return { result: { ...lane('not-run', 'The page did not answer in time.'), isSilent: true } }
  // One thing that is missing here may bring about any other error.
  if (
    errors.length > 0 &&
    (refused.length > 0 || errors.some(({ text }) => onlyHere.test(text) || isUnreached(text)))
  ) {
    const result = lane('not-run', 'The page needs the internet or the browser’s storage, which a test has not.')
    return { result: { ...result, ...(refused.length > 0 && { needsWeb: true as const }) } }
  }
  const isAtStart = (one: PageError) => trial.errors.indexOf(one) < trial.atStart
  const error = errors.find((one) => isAtStart(one) || always.test(one.text))
  if (error) {
    const place = error.file ? ` in ${error.file}` : ''
    const moment = isAtStart(error) ? 'opened' : 'used'
    return {
      result: lane('fail', `When the page is ${moment}, its code fails${place}: ${error.text}`, error.text),
      error,
    }
  }
  if (outline.shows) return { result: lane('pass', 'I opened it, filled in its fields and pressed its buttons.') }
  return refused.length > 0 || outline.isHidden
    ? { result: lane('not-run', 'The page stayed empty, as it may do without the internet or in the background.') }
    : { result: lane('fail', 'The page opens, but stays empty.'), error: { text: 'the page stays empty', file: '' } }
}

/** A slow device is no fault of the page, so these are looked at once and hold up nothing. */
function endless({ files = {} }: BuildJob, entry: string): BadFile[] {
  const paths = Object.keys(files).filter((path) => path === entry || /\.m?js$/i.test(path))
  const loops = paths.filter((path) => /\b(?:while\s*\(|for\s*\(\s*;|for\s*\([^;)]*;\s*;)/.test(textOf(files[path])))
  const err = 'it can be read, but the page gives no answer when it is opened: one of its loops may never end'
  return loops.map((path) => ({ path, err, isSlight: true }))
}

/** Told to a model that sees only the one file. */
function faultOf(job: BuildJob, entry: string, { text, file }: PageError, { outline }: Trial): BadFile {
  const path = Object.hasOwn(job.files ?? {}, file) ? file : entry
  const ids = outline?.ids.length ? ` The page has the ids ${outline.ids.join(', ')}.` : ''
  return { path, err: `it can be read, but fails when the page is used: ${text}.${ids}` }
}

/** Does in the page what shows that a thing is there. One opening for each, so that none disturbs the next. */
export async function runBrowserAcceptance(
  job: BuildJob,
  items: readonly ChecklistItem[],
  stop?: AbortSignal,
): Promise<LaneResult['items']> {
  const rows: LaneResult['items'] = []
  for (const { id, testSteps } of items) {
    if (stop?.aborted) break
    const trial = await openPage(job, testSteps, stop)
    const failed = trial.steps?.find(({ ok }) => !ok)
    const isWhole = trial.steps?.length === testSteps.length && !failed
    const detail = isWhole
      ? 'Browser rendered the project and all acceptance steps passed.'
      : (failed?.detail ?? trial.errors[0]?.text ?? 'The page did not answer in time.')
    rows.push({ id, status: isWhole ? 'pass' : 'uncertain', detail })
  }
  return rows
}
