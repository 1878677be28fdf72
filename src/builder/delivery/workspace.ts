/*
 * Merges one build job into the record that state.projects holds under the project's name. The
 * exported function turns away missing and already fed jobs, then runs the merge inside guard. The
 * merge copies the known lists, appends to them, trims them and saves; the job is marked last, so
 * a merge that throws earlier leaves it open for another call.
 */
import type { BuildJob } from '#builder/job-record'
import { projectUnder, type Workspace } from '#builder/project-context'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isRecord, listOf } from '#rules/record'
import { cut, textOf } from '#rules/text'

/**
 * Trimming with slice(-20) drops the oldest entries: of builds 1 to 25, 6 to 25 stay. The list of
 * files has no such limit.
 */
const mostKept = 20
const longest = 500

/** Has later chats about the same project know what was decided and built. Each build tells it once. */
export function workspaceFeed20(chat: Chat | null, job: BuildJob | null): void {
  if (!chat || !job || job.workspaceFed20) return
  guard('Keeping what a project is about', () => feed(chat, job), undefined)
}

function feed(chat: Chat, job: BuildJob): void {
  const name = job.projectName || chat.title || 'Untitled project'
  const known = projectUnder(name)
  const now = Date.now()
  const { jobId20: jobId = null, planNote, verdict20, files = {}, status = '' } = job
  const decisions = [...(known?.decisions ?? [])]
  const note = cut(planNote ?? '', longest)
  if (note && !decisions.some(({ text }) => text === note)) decisions.push({ text: note, at: now })
  const history = [...(known?.history ?? [])]
  // A job without an id can't be recognised again, so it is added without a search for duplicates.
  if (!jobId || !history.some((entry) => entry.jobId === jobId)) {
    history.push({ jobId, at: now, files: Object.keys(files).length, status })
  }
  const testResults = [...(known?.testResults ?? [])]
  if (verdict20) testResults.push({ at: now, verdict: cut(textOf(verdict20), longest) })
  // Earlier versions kept the texts as well, which nobody reads.
  const paths = isRecord(known?.files) ? Object.keys(known.files) : listOf(known?.files).map(textOf)
  const workspace: Workspace = {
    files: [...new Set([...paths, ...Object.keys(files)])],
    notes: (known?.notes ?? []).slice(-mostKept),
    decisions: decisions.slice(-mostKept),
    history: history.slice(-mostKept),
    testResults: testResults.slice(-mostKept),
  }
  state.projects = { ...state.projects, [name]: { ...known, ...workspace } }
  save()
  job.workspaceFed20 = true
}
