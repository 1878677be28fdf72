/** Where files of a project stand, as people, models and archives write it. */

/** With "/" between folders, and nothing in front that means "here". */
export function canonicalPath(given: string): string {
  return given.trim().replaceAll('\\', '/').replace(/^\.\//, '')
}

/** The same for two ways of writing one path. */
export function comparedPath(given: string): string {
  return given.replace(/^\.\//, '').toLowerCase()
}

/** It stays inside the project, on every system. */
export function isSafePath(given: string): boolean {
  const path = canonicalPath(given)
  if (/^(?:\/|[a-z]:)|\0/i.test(path)) return false
  return path.split('/').every((part) => part !== '' && part !== '.' && part !== '..')
}

/** A way through the folders, from the one that is given. Nothing lies above the project. */
export function joined(folders: readonly string[], way: string): string {
  const steps = [...folders]
  for (const step of way.split('/')) {
    if (step === '..') steps.pop()
    else if (step && step !== '.') steps.push(step)
  }
  return steps.join('/')
}

/** By its whole path, or by a name that only one file has. */
export function fileCalled(paths: readonly string[], want: string): string | null {
  const wanted = comparedPath(want)
  const last = (path: string) => path.toLowerCase().split('/').at(-1)
  const whole = paths.find((path) => path.toLowerCase() === wanted)
  const named = paths.filter((path) => last(path) === last(wanted))
  return whole ?? (named.length === 1 ? named[0]! : null)
}
