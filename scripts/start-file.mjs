/**
 * All that the first screen takes in comes as one file. Left to itself, the build cuts it wherever a part that loads
 * later shares something with it, and a hundred small files are slower and larger than one.
 *
 * `main` itself stays apart: it waits for things that may need the rest. So do styles, whose order counts.
 */
export function startFile(main) {
  let start
  return (id, modules) => {
    start ??= importedBy(main, modules)
    return start.has(id) && !id.endsWith('.css') ? 'start' : null
  }
}

function importedBy(main, modules) {
  const found = new Set(modules.getModuleInfo(main)?.importedIds)
  for (const id of found) for (const next of modules.getModuleInfo(id)?.importedIds ?? []) found.add(next)
  return found
}
