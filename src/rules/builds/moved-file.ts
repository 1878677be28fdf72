import { joined } from '#rules/builds/project-paths'
import { escapePattern } from '#rules/phrases'

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1)
const endingOf = (path: string) => /[^/](\.\w+)$/.exec(path)?.[1] ?? ''
const foldersOf = (path: string) => path.split('/').slice(0, -1)

/** Where a file stands under its new name: beside the old one, and with its ending, unless the name says otherwise. */
export function movedTo(from: string, name: string): string {
  const whole = endingOf(name) || name.startsWith('.') ? name : name + endingOf(from)
  return whole.includes('/') ? whole : folderOf(from) + whole
}

/** In quotes as code has it, or in brackets as styles and Markdown do. */
const way = /(?<=["'`(])([\w@%+~./-]+)(?=[?#"'`)])/g

/**
 * What has to change in a project once a file has another name: whatever led there leads there still. By the new paths, and
 * only those texts that differ.
 */
export function afterMove(files: ReadonlyMap<string, string>, from: string, to: string): Map<string, string> {
  const changed = new Map<string, string>()
  const isSameFolder = folderOf(from) === folderOf(to)
  const stem = from.slice(folderOf(from).length, from.length - endingOf(from).length)
  for (const [path, text] of files) {
    const isMoved = path === from
    if (!text.includes(stem) && (!isMoved || isSameFolder)) continue
    const now = isMoved ? to : path
    const led = text.replace(way, (written) => {
      const target = targetOf(path, written, files)
      if (!target || (target !== from && !(isMoved && written.startsWith('.')))) return written
      return wayTo(target === from ? to : target, now, written)
    })
    const whole = endingOf(from) === '.py' && isSameFolder ? withModule(led, escapePattern(stem), nameOf(to)) : led
    if (whole !== text) changed.set(now, whole)
  }
  return changed
}

const nameOf = (path: string) => path.slice(folderOf(path).length, path.length - endingOf(path).length)

/** Which file is meant. Code may leave out its ending. */
function targetOf(path: string, written: string, files: ReadonlyMap<string, string>): string | undefined {
  if (!/[./]/.test(written)) return
  const target = joined(written.startsWith('/') ? [] : foldersOf(path), written)
  const endings = written.startsWith('.') ? ['', endingOf(path)] : ['']
  return endings.map((ending) => target + ending).find((one) => files.has(one))
}

function wayTo(target: string, path: string, written: string): string {
  const whole = endingOf(written) ? target : target.slice(0, target.length - endingOf(target).length)
  if (written.startsWith('/')) return `/${whole}`
  const [here, there] = [foldersOf(path), whole.split('/')]
  let shared = 0
  while (shared < Math.min(here.length, there.length - 1) && here[shared] === there[shared]) shared += 1
  const up = '../'.repeat(here.length - shared)
  return (up || (written.startsWith('.') ? './' : '')) + there.slice(shared).join('/')
}

/** Python names its files without quotes, and calls them by that name. */
function withModule(text: string, before: string, now: string): string {
  return text
    .replace(new RegExp(`^(\\s*from +\\.?)${before}(?= +import )`, 'gm'), `$1${now}`)
    .replace(new RegExp(`^(\\s*import +)${before}(?=\\s*$)`, 'gm'), `$1${now} as ${before}`)
}
