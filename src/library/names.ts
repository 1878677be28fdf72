import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { folded, said } from '#wishes/said'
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

const leads = ['little', 'own', 'app', 'some', 'end', 'please'] as const

/** "My weather app" and "Weather" are the same name. */
function bare(name: string): string {
  const { pieces } = said(name)
  const own = pieces.filter(({ marks }) => !leads.some((mark) => marks.has(mark)))
  return folded((own.length > 0 ? own : pieces).map(({ text }) => text).join(' '))
}

export const called = (what: string): Named[] => builds().filter(({ title }) => bare(title) === bare(what))

/** Several where the name fits several. */
export function meant(what: string): string[] {
  const exact = called(what)
  return (exact.length > 0 ? exact : findRecords(builds(), nameIn(what))).map(({ id }) => id)
}
