/*
 * Repairs a build's package.json in two passes, each of which archives the old text, writes the
 * new one and logs what changed. The first points "main" at a script that exists, the second sets
 * the module type. A build without a package.json is left as it is.
 */
import { buildLog } from '#builder/activity'
import { archiveFileVersion20 } from '#builder/file-history'
import type { BuildJob } from '#builder/job-record'
import { isRecord, recordOf } from '#rules/record'
import { safely, textOf } from '#rules/text'

/** Sets right what a project's "package.json" says of it, where it names a file that isn't there after all. */
export function mendPackage(job: BuildJob): void {
  const files = job.files ?? {}
  const path = Object.keys(files).find((name) => /package\.json$/i.test(name))
  if (path === undefined) return
  const change = (about: Record<string, unknown>, reason: string) => {
    // The archive takes the old text, so it has to come before the assignment that replaces it.
    archiveFileVersion20(job, path, files[path], reason)
    files[path] = JSON.stringify(about, null, 2)
  }
  // For "app/package.json" this is "app/". At the root lastIndexOf gives -1, so the folder is ''
  // and all names count.
  const folder = path.slice(0, path.lastIndexOf('/') + 1)
  // Its names count from its own folder.
  const names = Object.keys(files).flatMap((name) => (name.startsWith(folder) ? [name.slice(folder.length)] : []))
  const about = readPackage(files[path])
  // A package without "main" is left alone, and so is one for which no script can be found to take
  // its place.
  const entry = about && 'main' in about && !isThere(textOf(about.main), names) && entryOf(names)
  if (entry) {
    const scripts = recordOf(about.scripts)
    const line = `Pointed package.json main at ${entry} (the planned entry did not ship)`
    const start = `node ${entry}`
    if (scripts.start && scripts.start !== start) {
      buildLog(job, '🔧', `${line}. Kept the existing start script (${textOf(scripts.start)}) — it was left alone.`)
    }
    // The existing scripts are spread last, so a start script that is already there wins over the
    // new one.
    change({ ...about, main: entry, scripts: { start, ...scripts } }, 'before automatic entry-point repair')
    buildLog(job, '🔧', line)
  }
  // Read again, because the first pass may have rewritten the file; building on the earlier object
  // would lose the new "main".
  const now = readPackage(files[path])
  if (now && !now.type && usesModulesAlone(files)) {
    change({ ...now, type: 'module' }, 'before automatic module configuration')
    buildLog(job, '🔧', 'Set package.json type to module (the code uses import/export)')
  }
}

function readPackage(text: unknown): Record<string, unknown> | null {
  const about = safely<unknown>(() => JSON.parse(textOf(text)), null)
  return isRecord(about) ? about : null
}

function isThere(main: string, names: readonly string[]): boolean {
  const name = main.replace(/^\.\//, '').replace(/\/$/, '')
  // A main of "./lib/" is cut to "lib" and then found as "lib", "lib.js" or "lib/index.js".
  return name !== '' && [name, `${name}.js`, `${name}/index.js`].some((way) => names.includes(way))
}

function entryOf(names: readonly string[]): string | undefined {
  return (
    names.find((name) => /(?:^|\/)(?:index|main)\.m?js$/i.test(name)) ?? names.find((name) => /\.m?js$/i.test(name))
  )
}

/** A browser's script may import while the server requires, and "module" would break that. */
function usesModulesAlone(files: Readonly<Record<string, string>>): boolean {
  // One script with require or module.exports, in whatever folder, is enough to leave the type
  // unset.
  const scripts = Object.entries(files).flatMap(([path, text]) => (/\.m?js$/i.test(path) ? [textOf(text)] : []))
  return (
    scripts.some((text) => /^\s*(?:import|export)\s/m.test(text)) &&
    !scripts.some((text) => /\brequire\s*\(|\bmodule\.exports\b/.test(text))
  )
}
