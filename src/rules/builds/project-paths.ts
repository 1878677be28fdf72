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

/** People leave out folders, and don't mind capital letters. */
export function fileCalled(paths: readonly string[], want: string): string | null {
  const wanted = comparedPath(want)
  const whole = paths.find((path) => path === want) ?? paths.find((path) => comparedPath(path) === wanted)
  const ending = paths.filter((path) => comparedPath(path).endsWith(`/${wanted}`))
  return whole ?? (ending.length === 1 ? ending[0]! : null)
}
