import { state } from '#core/state'
import { isRecord } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { findModel, genDefaultModel133, genModelsFor133 } from '#studio/find-model'
import { makerOf } from '#studio/makers'
import { isMediaRole } from '#studio/media-roles'
import { countKeyOf, genBatchFor134, parseSettings134 } from '#studio/model-settings'
import type { MediaEntry, SettingValues, Surface } from '#studio/types'

// What the studio remembers. Whoever changes it here calls `save()` after it.

const surfaceOf = (surface: unknown): Surface => (surface === 'video' ? 'video' : 'image')

export function genSurface133(): Surface {
  return surfaceOf(state.genActive139.surface)
}

export function genActiveSetSurface139(surface: unknown): Surface {
  state.genActive139.surface = surfaceOf(surface)
  return state.genActive139.surface
}

/** The picked model. Where nobody has picked one that there is, the first that something makes from words alone. */
export function genPickedModel133(surface: Surface = genSurface133()): string {
  const { imageModel, videoModel } = state.genActive139
  const picked = findModel(surface === 'video' ? videoModel : imageModel)
  if (picked?.surface === surface) return picked.id
  const made = genModelsFor133(surface).filter(({ id }) => makerOf(id))
  return (made.find(({ paths }) => paths.text) ?? made[0])?.id ?? genDefaultModel133(surface)
}

export function genActiveSetModel139(surface: unknown, id: unknown): string {
  const stored = textOf(id).slice(0, 120)
  state.genActive139[surface === 'video' ? 'videoModel' : 'imageModel'] = stored
  return stored
}

export function genActiveSetBatch139(count: unknown): number {
  const batch = Number.isFinite(count) ? Math.floor(count as number) : 1
  state.genActive139.batch = Math.min(4, Math.max(1, batch))
  return state.genActive139.batch
}

/** How many results the next press brings. */
export function genBatch133(): number {
  const id = genPickedModel133()
  return genBatchFor134(findModel(id), genSettingsFor134(id))
}

const draftOf = (surface: unknown) => (surface === 'video' ? 'videoPrompt' : 'imagePrompt')

export function genPromptGet139(surface: unknown): string {
  return state.genPrompt139[draftOf(surface)]
}

export function genPromptSet139(surface: unknown, text: unknown): string {
  const draft = typeof text === 'string' ? cut(text, 4000) : ''
  state.genPrompt139[draftOf(surface)] = draft
  return draft
}

/**
 * All settings of a model as they hold now; none where the catalogue has no such model. It brings as many results as the
 * last press, unless somebody has chosen.
 */
export function genSettingsFor134(id: string): SettingValues {
  const model = findModel(id)
  const key = countKeyOf(model)
  const usual = key && { [key]: String(state.genActive139.batch) }
  return model ? parsed(model, { ...usual, ...state.genSettings134.byModel[id] }) : {}
}

export const genResolvedSettings134: typeof genSettingsFor134 = genSettingsFor134

/** Replaces what was set for a model. Values that it doesn't allow leave it with its defaults. */
export function genSettingsSet139(id: string, values: unknown): SettingValues {
  const model = findModel(id)
  if (!id) return {}
  const stored = model ? parsed(model, values) : {}
  state.genSettings134.byModel[id] = stored
  return stored
}

function parsed(model: Parameters<typeof parseSettings134>[0], values: unknown): SettingValues {
  try {
    return parseSettings134(model, values)
  } catch {
    return {}
  }
}

export function genMediaValid139(entry: unknown): entry is MediaEntry {
  return isRecord(entry) && isMediaRole(entry.role) && typeof entry.recordId === 'string' && entry.recordId !== ''
}

export function genMediaEntries135(surface: unknown): MediaEntry[] {
  return state.genMedia135[surfaceOf(surface)]
}

export function genMediaSet139(surface: unknown, entries: unknown): MediaEntry[] {
  const valid = Array.isArray(entries) ? entries.filter(genMediaValid139) : []
  state.genMedia135[surfaceOf(surface)] = valid
  return valid
}
