/*
 * Corrects the package file of a project in place. One that was written here is built anew from
 * the job, while a foreign one only has a dead entry, a missing module type and missing
 * dependencies filled in. The file is touched, archived and logged only when its parsed content
 * really differs.
 */
import { entryOf, packagePath, readPackage } from '#builder/check/programs'
import { folderOf } from '#builder/delivery/assets'
import { archiveFileVersion20 } from '#builder/finished/file-history'
import { buildLog } from '#builder/job/activity'
import type { BuildJob } from '#builder/job/job-record'
import {
  dependenciesOf,
  isOwnPackage,
  namesPackages,
  packageJsonContent,
  usesModulesAlone,
} from '#builder/write/package-manifest'
import type { Chat } from '#core/records'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** Sets right what a project's "package.json" says of it, where its files say otherwise. */
export function mendPackage(chat: Chat, job: BuildJob): void {
  const files = job.files ?? {}
  const path = packagePath(files)
  const about = readPackage(path && files[path])
  // One that can't be read is for a model to mend.
  if (path === undefined || !about) return
  const text = isOwnPackage(about)
    ? packageJsonContent(job, namesPackages(chat, job.specText20 ?? ''), about)
    : JSON.stringify(corrected(about, files, folderOf(path)), null, 2)
  // Both sides go through JSON, so mere differences in spacing cause no new version.
  if (JSON.stringify(JSON.parse(text)) === JSON.stringify(about)) return
  // The old text has to be archived before the next line replaces it.
  archiveFileVersion20(job, path, files[path], 'before it was set right')
  files[path] = text
  buildLog(job, '🔧', `Set ${path} right`)
}

/** What somebody else has written changes only where it would not work. */
function corrected(
  about: Record<string, unknown>,
  files: Readonly<Record<string, string>>,
  folder: string,
): Record<string, unknown> {
  // With an empty folder the prefix is empty too, and every file counts as the package's own.
  const start = folder && `${folder}/`
  // Its names count from its own folder.
  const own = Object.fromEntries(
    Object.entries(files).flatMap(([path, text]) => (path.startsWith(start) ? [[path.slice(start.length), text]] : [])),
  )
  // A package that names no main is left without one.
  const entry = 'main' in about && !isThere(textOf(about.main), own) ? entryOf(own) : undefined
  const known = {
    ...recordOf(about.dependencies),
    ...recordOf(about.devDependencies),
    ...recordOf(about.peerDependencies),
  }
  // The empty description means that only imports in the code can add a package.
  const missing = Object.entries(dependenciesOf(own, '')).filter(([name]) => !(name in known) && name !== about.name)
  // Later spreads win, so an existing start script outlasts the one proposed here.
  return {
    ...about,
    ...(entry && { main: entry, scripts: { start: `node ${entry}`, ...recordOf(about.scripts) } }),
    ...(!about.type && usesModulesAlone(own) && { type: 'module' }),
    ...(missing.length > 0 && { dependencies: { ...recordOf(about.dependencies), ...Object.fromEntries(missing) } }),
  }
}

function isThere(main: string, files: Readonly<Record<string, string>>): boolean {
  // "./lib/" becomes "lib", which is then looked for as lib, lib.js and lib/index.js.
  const name = main.replace(/^\.\//, '').replace(/\/$/, '')
  return name !== '' && [name, `${name}.js`, `${name}/index.js`].some((way) => Object.hasOwn(files, way))
}
