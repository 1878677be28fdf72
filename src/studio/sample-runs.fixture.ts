/*
 * Makes run records in several states for showing or testing the studio without ordering anything.
 * One function fills in a whole record from a number and a few partial rows, and the other calls
 * it five times for a varied list.
 */
import { getGenModel133 } from '#studio/find-model'
import { parseSettings134 } from '#studio/model-settings'
import type { RunRecord, RunRow } from '#studio/types'

/** A small picture that needs no server. */
const picture = `data:image/svg+xml,${encodeURIComponent("<svg xmlns='http://www.w3.org/2000/svg' width='64' height='36'><rect width='64' height='36' fill='teal'/></svg>")}`

/**
 * Partial rows and `more` are spread last, so what a sample names wins over the defaults.
 * Settings, surface and label come from the model that `more.model` names, so naming another model
 * is enough to keep them in step.
 */
export function sampleRun(number: number, rows: Partial<RunRow>[], more: Partial<RunRecord> = {}): RunRecord {
  // Number 5 gives the id `gen-10000005-5` and a time five minutes after the base, so a higher
  // number is always newer.
  const [id, createdAt] = [`gen-${10_000_000 + number}-${number}`, 1_766_440_000_000 + number * 60_000]
  const model = getGenModel133(more.model ?? 'flux')
  return {
    id,
    model: model.id,
    surface: model.surface,
    prompt: `A red kite over the sea, number ${number}`,
    settings: parseSettings134(model, {}),
    media: [],
    createdAt,
    deadline: createdAt + 600_000,
    status: rows.some(({ status }) => status === 'running') ? 'running' : 'completed',
    cancelUrl: '',
    rows: rows.map((row, offset) => ({
      id: rows.length > 1 ? `${id}#${offset}` : id,
      offset,
      url: (row.status ?? 'completed') === 'completed' ? picture : '',
      status: 'completed',
      error: '',
      favorite: false,
      ...row,
    })),
    kind: model.surface,
    ratio: '1024 / 1024',
    meta: '1K',
    art: '',
    modelLabel: model.label,
    requestId: id,
    count: rows.length,
    ...{ order: `sample-order-number-${number}`, chatId: '', messageKey: '' },
    ...more,
  }
}

/** One of each kind, newest first: `state.genRuns136.list = sampleRuns()`. */
export function sampleRuns(): RunRecord[] {
  // Run 5 is running because one of its two rows is; run 2, canceled and nsfw, still counts as
  // completed.
  return [
    sampleRun(5, [{ status: 'running' }, {}]),
    sampleRun(4, [{ status: 'failed', error: 'Slow down (09:30)' }]),
    sampleRun(3, [{}, { favorite: true }, {}, {}], { prompt: 'a'.repeat(300) }),
    sampleRun(2, [{ status: 'canceled' }, { status: 'nsfw', error: '' }]),
    sampleRun(1, [{}], { model: 'seedance-2', meta: '720p · 5s · Audio', ratio: '16 / 9' }),
  ]
}
