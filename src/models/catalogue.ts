import { late } from '#core/late'
import { state } from '#core/state'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { cut } from '#rules/text'
import { MODEL_LEGS, type ModelLeg, nameAtOwnServer } from '#rules/wire/models-by-service'

/** The models that can be chosen, by the leg that serves them. */
export const UNIFIED_CATALOG76: readonly ModelLeg[] = MODEL_LEGS

/** How a model is called on the screen. The reference of a vaulted one never is. */
export function fullModel76(id: string = ''): string {
  const ref = late.vaultRefOfModel87?.(id)
  if (ref) {
    const model = late.vaultModelGet87?.(ref)
    return model?.displayName || model?.modelId || 'Vaulted model'
  }
  const name = nameAtOwnServer(id) || id
  return name.slice(name.lastIndexOf('/') + 1).replace(/:free$/, '')
}

export function shortModel76(id?: string): string {
  const name = fullModel76(id)
  return name.length > 22 ? `${cut(name, 22)}…` : name
}

/** The one model that answers every turn, while the user wants it so. One that is no longer there counts as none. */
export function pinnedModel76(): string {
  const model = state.singleModel76 ? state.preferredModel76.trim() : ''
  return model && unifiedModelLeg76(model) ? model : ''
}
