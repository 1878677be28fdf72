import { emptyList, type Fields, record } from '#core/fields'
import type { ListOf } from '#core/records'
import { type GenerationChoice, type GenerationRun, readRuns } from '#studio/runs'

interface Saved {
  genPrompt139: { imagePrompt: string; videoPrompt: string }
  genActive139: GenerationChoice
  genSettings134: { byModel: Record<string, unknown> }
  genMedia135: Record<'image' | 'video', object[]>
  genRuns136: ListOf<GenerationRun>
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  genPrompt139: record({ imagePrompt: '', videoPrompt: '' }),
  genActive139: record({ imageModel: 'flux', videoModel: '', surface: 'image', batch: 1 }),
  genSettings134: record({ byModel: {} }),
  genMedia135: record({ image: [], video: [] }, 'image', 'video'),
  genRuns136: { first: emptyList, read: (value) => readRuns(value, Date.now()) },
}
