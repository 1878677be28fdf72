/*
 * Declares what the studio keeps in the shared state, and how each part starts, is read back and
 * is written. The module declaration adds the same fields to `State`, so the type and the table
 * must change together.
 */
import { emptyList, type Fields, record } from '#core/fields'
import type { ListOf } from '#core/records'
import { readRuns } from '#studio/read-runs'
import type { GenerationChoice, MediaEntry, RunRecord, SettingValues, Surface } from '#studio/types'

interface Saved {
  /** What was typed and not yet ordered. */
  genPrompt139: { imagePrompt: string; videoPrompt: string }
  genActive139: GenerationChoice
  genSettings134: { byModel: Record<string, SettingValues> }
  genMedia135: Record<Surface, MediaEntry[]>
  /** All that was ordered, with its results. */
  genRuns136: ListOf<RunRecord>
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  genPrompt139: { ...record({ imagePrompt: '', videoPrompt: '' }), reset: true },
  genActive139: record<GenerationChoice>({ imageModel: 'flux', videoModel: '', surface: 'image', batch: 1 }),
  genSettings134: record({ byModel: {} }),
  genMedia135: { ...record<Record<Surface, MediaEntry[]>>({ image: [], video: [] }, 'image', 'video'), reset: true },
  genRuns136: {
    first: emptyList,
    // Stored runs are read against the present time, taken anew at each read.
    read: (value) => readRuns(value, Date.now()),
    // Temporary runs stay in memory but are left out of what is written.
    write: ({ list }) => ({ list: list.filter(({ isTemporary }) => !isTemporary) }),
    rows: ({ list }) => list,
    reset: true,
  },
}
