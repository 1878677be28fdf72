import type { BuildJob } from '#builder/job/job-record'
import { type BuilderSays, builderSays } from '#builder/says'
import type { ZipWorkspace } from '#files/archives/zip'
import { literal } from '#rules/language/literal'
import { zipRootStrip36 } from '#rules/safety/paths'

type Archive = Pick<ZipWorkspace, 'files' | 'others'>

/** The folder around all that is in an archive, which is no part of the project. */
export const rootOf = ({ files, others }: Archive): string => zipRootStrip36([...files.keys(), ...others])

const mostLines = 32
const mostFiles = 12

interface Folder {
  path: string
  files: string[]
  folders: Folder[]
  /** All within it, at any depth. */
  count: number
}

function folderOf(paths: readonly string[], path = ''): Folder {
  const inside = new Map<string, string[]>()
  for (const one of paths) {
    const name = one.slice(0, one.indexOf('/', path.length) + 1)
    const others = inside.get(name)
    if (others) others.push(one)
    else inside.set(name, [one])
  }
  const folders = [...inside].filter(([name]) => name).map(([name, within]) => folderOf(within, name))
  return { path, files: inside.get('') ?? [], folders, count: paths.length }
}

/** The folders to look into: the largest first, as long as the list stays short. */
function opened(root: Folder): Set<Folder> {
  const open = new Set([root])
  const height = ({ files, folders }: Folder) => Math.min(files.length, mostFiles + 1) + folders.length
  let lines = height(root)
  for (;;) {
    const next = [...open]
      .flatMap(({ folders }) => folders)
      .filter((one) => !open.has(one) && lines + height(one) <= mostLines)
      .toSorted((one, other) => other.count - one.count)[0]
    if (!next) return open
    open.add(next)
    lines += height(next)
  }
}

function linesOf({ path, files, folders }: Folder, open: ReadonlySet<Folder>, words: BuilderSays, depth = 0): string[] {
  const line = (text: string) => `${'  '.repeat(depth)}- ${text}`
  const nameOf = (one: string) => literal(one.slice(path.length))
  return [
    ...folders.flatMap((folder) => [
      line(
        `**${nameOf(folder.path)}**${open.has(folder) ? '' : ` · ${words('file.counted', { count: folder.count })}`}`,
      ),
      ...(open.has(folder) ? linesOf(folder, open, words, depth + 1) : []),
    ]),
    ...files.slice(0, mostFiles).map((file) => line(nameOf(file))),
    ...(files.length > mostFiles ? [line(words('file.more', { count: files.length - mostFiles }))] : []),
  ]
}

/** Short enough for a phone, whatever the size of the project. */
export function zipListReply40(
  workspace: Archive & Pick<ZipWorkspace, 'name'>,
  words: BuilderSays = builderSays(null),
): string {
  const { length } = rootOf(workspace)
  const paths = [...workspace.files.keys(), ...workspace.others].map((path) => path.slice(length)).sort()
  const root = folderOf(paths)
  return [
    words('file.zipHas', {
      name: `**${literal(workspace.name || 'ZIP')}**`,
      count: words('file.counted', { count: paths.length }),
    }),
    '',
    ...linesOf(root, opened(root), words),
    '',
    words('file.canDo'),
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
