import type { BuildJob } from '#builder/job-record'
import type { ZipWorkspace } from '#files/zip'
import { literal } from '#rules/language/literal'
import { zipRootStrip36 } from '#rules/safety/paths'

type Archive = Pick<ZipWorkspace, 'files' | 'others'>

/** The folder around all that is in an archive, which is no part of the project. */
export const rootOf = ({ files, others }: Archive): string => zipRootStrip36([...files.keys(), ...others])

/** The paths as people know them, without the folder around it all. */
export function zipStrippedPaths40(workspace: Archive): string[] {
  const { length } = rootOf(workspace)
  return Array.from(workspace.files.keys(), (path) => path.slice(length))
}

const mostListed = 80

export function zipListReply40(workspace: Archive & Pick<ZipWorkspace, 'name'>): string {
  const paths = zipStrippedPaths40(workspace).sort()
  const folderOf = (path: string) => (path.includes('/') ? path.slice(0, path.indexOf('/')) : '')
  const folders = [...new Set(paths.map(folderOf))].sort()
  const lines: string[] = []
  let listed = 0
  for (const folder of folders) {
    if (listed >= mostListed) break
    if (folder) lines.push('', `**${literal(folder)}/**`)
    const inside = paths.filter((path) => folderOf(path) === folder).slice(0, mostListed - listed)
    lines.push(...inside.map((path) => `• ${literal(path)}`))
    listed += inside.length
  }
  const name = literal(workspace.name || 'the ZIP')
  const { length } = workspace.others
  return [
    `Here are the files and folders in **${name}** — ${paths.length} text file(s) loaded. I have not started a build.`,
    ...lines,
    ...(paths.length > mostListed ? [`• …and ${paths.length - mostListed} more`] : []),
    ...(length > 0 ? ['', `Besides, it has ${length} ${length === 1 ? 'file' : 'files'} of other kinds.`] : []),
    '',
    'Tell me if you want me to rebuild it, convert it, or fix something in it.',
  ].join('\n')
}

/** An archive as if it had been built here, so that the same is understood of its files. */
export function zipPseudoJob40(workspace: Archive & Pick<ZipWorkspace, 'name'>): BuildJob {
  const { length } = rootOf(workspace)
  const entries = [...workspace.files, ...workspace.others.map((path) => [path, ''] as const)]
  return {
    projectName: workspace.name.replace(/\.zip$/i, '') || 'ZIP project',
    files: Object.fromEntries(entries.map(([path, text]) => [path.slice(length), text])),
    failed: [],
  }
}
