/**
 * Files for what nearly everybody loads, as groups for the build. Left to itself, it cuts them wherever a part that loads
 * later shares something with them, and a hundred small files are slower and larger than one.
 *
 * - All that the first screen takes in comes as one. `main` itself stays apart: whatever else needs that file begins no page.
 * - What `send` can't do without follows it at once: the connection may be lost before anything else has come.
 * - What else a conversation needs, or the first screen where there are chats, comes as one too: `src/core/soon.ts` says what.
 * - What the first presses open, Settings and the list of models, comes as one: cut by what others share with it, two of its
 *   pages would bring all that an answer needs.
 * - What `begins` by itself once the page is there comes in one file each. Cut like the rest, it would bring for a few lines
 *   all that an answer needs, and the page would stand still meanwhile.
 * - What `stages` loads before the first message comes in one file for each of its steps, since each runs by itself. Small
 *   steps that follow each other share one.
 * - So does what `publish` loads a few seconds later, for code outside the page.
 *
 * Each takes only what none before it has, so none waits for a later one. Styles stay apart, as their order counts.
 */
export function startFiles({ main, send, presses, begins, stages, publish }) {
  let files
  const names = [
    'start',
    'sending',
    'soon',
    'pressed',
    ...['begun', 'answering', 'published'].flatMap((part) =>
      Array.from({ length: mostSteps }, (_, index) => `${part}-${index + 1}`),
    ),
  ]
  return names.map((name, index) => ({
    name: (id, modules) => {
      files ??= sort({ main, send, presses, begins, stages, publish }, modules)
      return files.get(id) === name && !id.endsWith('.css') ? name : null
    },
    debugName: name,
    priority: names.length - index,
  }))
}

const mostSteps = 16
/** In characters of the sources. To ask for a file takes longer than to run one that is smaller. */
const enough = 150_000

function sort({ main, send, presses, begins, stages, publish }, modules) {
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
  /** Of what nobody before it has taken. */
  const sizeOf = (id) => {
    const found = new Set([id])
    let size = 0
    for (const next of found) {
      if (files.has(next)) continue
      const { code, importedIds = [] } = modules.getModuleInfo(next) ?? {}
      size += code?.length ?? 0
      for (const one of importedIds) found.add(one)
    }
    return size
  }
  const soonAfter = (ids) =>
    ids.flatMap((id) => modules.getModuleInfo(id)?.dynamicallyImportedIds ?? []).filter((id) => id.endsWith('.soon.ts'))
  take(soonAfter([send]), 'sending')
  take(soonAfter([...files.keys()]), 'soon')
  take(presses, 'pressed')
  const takeEach = (ids, part) => {
    let [file, size] = [1, 0]
    for (const id of ids) {
      const own = sizeOf(id)
      if (size > 0 && size + own > enough) [file, size] = [file + 1, 0]
      take([id], `${part}-${file}`)
      size += own
    }
  }
  const stepsOf = (file) => modules.getModuleInfo(file)?.dynamicallyImportedIds ?? []
  takeEach(begins, 'begun')
  takeEach(stepsOf(stages), 'answering')
  takeEach(stepsOf(publish), 'published')
  return files
}
