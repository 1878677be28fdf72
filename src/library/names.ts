import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { folded, said, says } from '#wishes/said'
import { nameIn } from '#wishes/things'

interface Named {
  id: string
  title: string
}

/** What was built here and is called something, be it finished or not. */
export function builds(): Named[] {
  const finished = (state.jobShelf20 as unknown as ShelfRecord[]).map(({ id, name }) => ({ id: id ?? '', title: name }))
  const known = new Set(finished.map(({ id }) => id))
  const others = Object.values(state.chats).flatMap(({ buildJob: job }) => {
    const { jobId20: id = '', projectName: title = '', hiddenFromChat20 } = job ?? {}
    return id && title && !hiddenFromChat20 && !known.has(id) ? [{ id, title }] : []
  })
  return [...finished, ...others]
}

const leads = ['little', 'own', 'some', 'end', 'please', 'again', 'fetch'] as const

/** "My weather app" and "Weather" are the same name, where it is plain that an app is meant. */
function bare(name: string, isApp: boolean): string {
  const { pieces } = said(name)
  const own = pieces.filter(({ marks }) => !leads.some((mark) => marks.has(mark)) && !(isApp && marks.has('app')))
  return folded((own.length > 0 ? own : pieces).map(({ text }) => text).join(' '))
}

export function called(what: string): Named[] {
  const isApp = says(what, 'app')
  return builds().filter(({ title }) => bare(title, isApp) === bare(what, isApp))
}

/** Several where the name fits several. */
export function meant(what: string): string[] {
  const exact = called(what)
  return (exact.length > 0 ? exact : findRecords(builds(), nameIn(what))).map(({ id }) => id)
}
