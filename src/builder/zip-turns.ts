/*
 * Sorts a message about a loaded archive into an intent by word patterns, and writes the reply
 * that lists the archive's text files. The intent depends on the order of the tests, as a message
 * can match several patterns. The reply works on paths without their wrapper folder and groups
 * them by top folder.
 */
import type { ZipWorkspace } from '#files/zip'
import { literal } from '#rules/language/literal'
import { zipRootStrip36 } from '#rules/safety/paths'

export type ZipIntent = 'none' | 'list' | 'question' | 'build'

/**
 * The word boundaries keep "address" from counting as "add". The patterns expect lower case, which
 * zipIntent40 sees to.
 */
const words = (list: string) => new RegExp(`\\b(?:${list})\\b`)
const building = words('rebuild|build|create|make|generate|convert|fix|add|change|update|rewrite|port|recreate')
const listing = [
  /\b(?:list|show|display|print)\b[^.\n]{0,60}\b(?:files?|folders?|tree|structure|contents?)\b/,
  /\b(?:files?|folders?|tree|structure|contents?)\b[^.\n]{0,40}\b(?:zip|project)\b/,
  /\bwhat(?:['’]s| is) inside\b/,
]
const asking = [
  /\?\s*$/,
  /^(?:what|how|why|which|who|when|where|does|do|did|is|are|can|could|should|would|explain|describe|summari[sz]e|tell me)\b/,
]
const wishing = [
  words('zip|please|i want|i need|i would like|it should|bot should|make sure|remember|do it|go ahead|proceed|yes do'),
  /^(?:start|begin|go|run|launch)\b/,
  /until i say|not building|don['’]?t build|do not build|stop building/,
]

/** What a message wants of an archive that is loaded: its list, an answer, or work on it. */
export function zipIntent40(text: string): ZipIntent {
  const said = text.trim().toLowerCase()
  const holds = (patterns: readonly RegExp[]) => patterns.some((pattern) => pattern.test(said))
  if (!said || said === 'refer to the following contents') return 'none'
  const isBuilding = building.test(said)
  // A building word overrules the list: "show the files and fix them" goes on to the tests below
  // and ends as a build.
  if (!isBuilding && holds(listing)) return 'list'
  if (holds(asking)) return 'question'
  // What is left counts as a question only if it is short and neither builds nor wishes: "nice
  // colours" is one, "make sure it starts" is a build.
  return !isBuilding && said.length <= 200 && !holds(wishing) ? 'question' : 'build'
}

/** The paths as people know them, without the folder around it all. */
export function zipStrippedPaths40({ files }: Pick<ZipWorkspace, 'files'>): string[] {
  const paths = [...files.keys()]
  // The wrapper is worked out from the text files alone, and the same length is cut from each
  // path.
  const wrapper = zipRootStrip36(paths)
  return paths.map((path) => path.slice(wrapper.length))
}

const mostListed = 80

export function zipListReply40(workspace: Pick<ZipWorkspace, 'files' | 'name'>): string {
  const paths = zipStrippedPaths40(workspace).sort()
  const folderOf = (path: string) => (path.includes('/') ? path.slice(0, path.indexOf('/')) : '')
  // The empty name stands for the root and sorts first, so root files lead the list without a
  // heading.
  const folders = [...new Set(paths.map(folderOf))].sort()
  const lines: string[] = []
  let listed = 0
  for (const folder of folders) {
    // Without this stop, folders past the limit would show as headings with nothing below them.
    if (listed >= mostListed) break
    if (folder) lines.push('', `**${literal(folder)}/**`)
    const inside = paths.filter((path) => folderOf(path) === folder).slice(0, mostListed - listed)
    lines.push(...inside.map((path) => `• ${literal(path)}`))
    listed += inside.length
  }
  const name = literal(workspace.name || 'the ZIP')
  return [
    `Here are the files and folders in **${name}** — ${paths.length} text file(s) loaded. I have not started a build.`,
    ...lines,
    ...(paths.length > mostListed ? [`• …and ${paths.length - mostListed} more`] : []),
    '',
    'Tell me if you want me to rebuild it, convert it, or fix something in it.',
  ].join('\n')
}
