/**
 * Files for what everybody loads, as groups for the build. Left to itself, it cuts them wherever a part that loads later
 * shares something with them, and a hundred small files are slower and larger than one.
 *
 * - All that the first screen takes in comes as one. `main` itself stays apart: it waits for things that may need the rest.
 * - What a module of `later` loads step by step comes in one file for each step, since each runs by itself.
 *
 * Each takes only what none before it has, so none waits for a later one. Styles stay apart, as their order counts.
 */
export function startFiles(main, later) {
  let files
  const steps = Object.keys(later).flatMap((name) =>
    Array.from({ length: mostSteps }, (_, index) => stepName(name, index)),
  )
  const names = ['start', ...steps]
  return names.map((name, index) => ({
    name: (id, modules) => {
      files ??= sort(main, later, modules)
      return files.get(id) === name && !id.endsWith('.css') ? name : null
    },
    debugName: name,
    priority: names.length - index,
  }))
}

const mostSteps = 16
const stepName = (name, index) => `${name}-${index + 1}`

function sort(main, later, modules) {
  const files = new Map()
  const take = (ids, name) => {
    const found = new Set(ids)
    for (const id of found) {
      if (files.has(id)) continue
      files.set(id, name)
      for (const next of modules.getModuleInfo(id)?.importedIds ?? []) found.add(next)
    }
  }
  take(modules.getModuleInfo(main)?.importedIds, 'start')
  for (const [name, module] of Object.entries(later)) {
    const steps = modules.getModuleInfo(module)?.dynamicallyImportedIds ?? []
    for (const [index, id] of steps.entries()) take([id], stepName(name, index))
  }
  return files
}
