/*
 * Adds a `.env.example` to a project whose code reads environment variables, one empty line for
 * each name. It searches the text files with the patterns below, and changes the job only if at
 * least one name turns up.
 */
import { archiveFileVersion20 } from '#builder/finished/file-history'
import type { BuildJob } from '#builder/job/job-record'
import { canJobContinue20 } from '#builder/job/may-go-on'
import type { Chat } from '#core/records'
import { comparedPath } from '#rules/builds/project-paths'

const name = '([A-Za-z_]\\w*)'
/**
 * Group 1 is the quote, which `\1` wants again at the end, so the name is group 2 here but group 1
 * in `bare`.
 */
const quoted = `\\s*(["'])${name}\\1\\s*`
const bare = new RegExp(`process\\.env\\.${name}`, 'g')
const readings: readonly RegExp[] = [
  new RegExp(`os\\.environ\\.get\\(\\s*(["'])${name}\\1`, 'g'),
  new RegExp(`os\\.getenv\\(\\s*(["'])${name}\\1`, 'g'),
  new RegExp(`os\\.environ\\[${quoted}\\]`, 'g'),
]

const example = '.env.example'

/** Lists the settings that the code of a project reads, without their values: real ones hold secrets. */
export function addSettingsExample(chat: Chat, job: BuildJob): void {
  const { files = {}, binaryFiles116: binary = {} } = job
  if (job.zipSeed || !canJobContinue20(chat, job) || !isAdmitted(job)) return
  // An `.env` or an example in any folder is enough to leave the project alone.
  if (Object.keys(files).some((path) => /(?:^|\/)\.env(?:\.example)?$/.test(path))) return
  const texts = Object.entries(files).flatMap(([path, text]) => (binary[path] ? [] : [text]))
  const found = texts.flatMap((text) => [
    ...Array.from(text.matchAll(bare), ([, setting]) => setting!),
    ...readings.flatMap((reading) => Array.from(text.matchAll(reading), ([, , setting]) => setting!)),
  ])
  const names = [...new Set(found)].sort()
  if (names.length === 0) return
  archiveFileVersion20(job, example, null, 'before .env.example write')
  // PORT, API_KEY and PORT again become "API_KEY=\nPORT=\n". The version is archived before this,
  // while the file isn't there yet.
  job.files = { ...files, [example]: names.map((setting) => `${setting}=\n`).join('') }
  job.envExample63 = names
}

/** Who has named the exact files of a project wants no other. */
function isAdmitted({ fileScope98: scope }: BuildJob): boolean {
  return scope?.mode !== 'exact' || scope.paths.some((path) => comparedPath(path) === example)
}
