import type { VaultModel } from '#core/records'
import { state } from '#core/state'
import { UNIFIED_CATALOG76 } from '#models/catalogue'
import { unifiedLegAvailable76 } from '#models/is-set-up'
import { hostOf, MODEL_SERVICES, type ModelService } from '#rules/wire/model-services'

/** A language model that the user has at a service, with a key of their own. The key itself lies in the vault alone. */
export type OwnModel = VaultModel & { ref: string }

const prefix = 'vault87:'

export const VAULT_PROVIDERS87: readonly (ModelService & { host: string })[] = MODEL_SERVICES.map((service) => ({
  ...service,
  host: hostOf(service),
}))

/** The service that somebody names. */
export function vaultProvider87(name: unknown): (typeof VAULT_PROVIDERS87)[number] | null {
  const asked = String(name ?? '')
    .trim()
    .toLowerCase()
  const isMeant = ({ service, label, host }: (typeof VAULT_PROVIDERS87)[number]) =>
    [service, label.toLowerCase(), host].includes(asked)
  return VAULT_PROVIDERS87.find(isMeant) ?? null
}

/** The same model of the same service always has the same one, so that adding it again replaces what was there. */
export function vaultModelRef87(base: string, modelId: string): string {
  const host = base
    .replace(/^https:\/\//, '')
    .split('/')[0]!
    .toLowerCase()
    .replaceAll('.', '-')
  const model = modelId
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 60)
  return `${host}_${model}`.slice(0, 100)
}

/** By this id chats choose it. */
export const vaultModelId87 = (ref: string = ''): string => prefix + ref

export const vaultRefOfModel87 = (id: string): string => (id.startsWith(prefix) ? id.slice(prefix.length) : '')

export function vaultModels87List(): OwnModel[] {
  return state.vaultModels87.filter((model): model is OwnModel => typeof model.ref === 'string' && model.ref !== '')
}

export const vaultModelGet87 = (ref: string): OwnModel | null =>
  vaultModels87List().find((model) => model.ref === ref) ?? null

/** Whether it has passed its check. */
export const vaultModelVerified87 = (ref: string): boolean => vaultModelGet87(ref)?.verificationStatus === 'verified'

export function vaultModelDisplay87(model?: VaultModel | null): string {
  const name = model?.displayName || model?.modelId || 'Vaulted model'
  return model?.serviceName ? `${name} / via ${model.serviceName}` : name
}

export const vaultNormName87 = (name: unknown): string =>
  String(name ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')

export interface BuiltIn {
  model: string
  leg: string
  available: boolean
}

/** The models with such a name that need no key of the user. */
export function resolveBuiltinCandidates87(
  modelName: string,
  serviceName: string,
  providers: Readonly<Record<string, boolean>> = {},
): BuiltIn[] {
  const [name, service] = [vaultNormName87(modelName), vaultNormName87(serviceName)]
  if (name.length < 3) return []
  return UNIFIED_CATALOG76.filter(
    ({ leg, label }) => leg !== 'custom' && (!service || [vaultNormName87(label), leg].includes(service)),
  ).flatMap(({ leg, models }) => {
    const { available } = unifiedLegAvailable76(leg, providers)
    return models.filter((id) => namesMeet(vaultNormName87(id), name)).map((model) => ({ model, leg, available }))
  })
}

/** People leave out half of a name, or say more than it has. */
export const namesMeet = (one: string, other: string): boolean => one.includes(other) || other.includes(one)

const refusedKey = 'The service did not accept your key.'

const errorWords: Readonly<Record<string, string>> = {
  VAULT_401: refusedKey,
  CUSTOM_KEY_REFUSED: refusedKey,
  VAULT_402: 'The service says its available balance is used up.',
  VAULT_403:
    "Your key does not have access to that model. Pick another model from the picker, or check which models your plan allows on the provider's site.",
  VAULT_404: 'The service could not find that model.',
  VAULT_400: 'The service rejected the request.',
  VAULT_429: 'The service is temporarily limiting requests.',
  VAULT_5XX: 'The service is temporarily unavailable.',
  VAULT_NETWORK: 'Vexora could not reach the service.',
  VAULT_BAD_RESPONSE: 'The service answered in a way Vexora could not use.',
  VAULT_NO_FILE: 'That model cannot see your file, so it cannot answer about it.',
  VAULT_NOT_VERIFIED: 'That model has not passed its check yet, so it cannot answer.',
  VAULT_DNS: 'The service address could not be checked, so the key was not sent.',
  VAULT_BLOCKED_HOST: 'That service is not one Vexora has checked yet, so the key was not sent.',
}

export const vaultErrorText87 = (code: string): string =>
  Object.hasOwn(errorWords, code) ? errorWords[code]! : 'The service did not answer.'
