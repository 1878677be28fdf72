import {
  deleteVaultModel87,
  listVaultModels87,
  providerVault87,
  saveVaultModel87,
  verifyVaultModel87,
} from '#assistant/own-models/ask-own-model'
import {
  type BuiltIn,
  resolveBuiltinCandidates87,
  VAULT_PROVIDERS87,
  vaultErrorText87,
  vaultModelDisplay87,
  vaultModelGet87,
  vaultModelId87,
  vaultModelRef87,
  vaultModels87List,
  vaultModelVerified87,
  vaultProvider87,
  vaultRefOfModel87,
} from '#assistant/own-models/own-models'

/** As they are written in host names: "Api.Example." is one too. */
const plainHost = (host: unknown) =>
  String(host ?? '')
    .toLowerCase()
    .replace(/\.$/, '')

const vaultProviderForHost87 = (host: unknown): (typeof VAULT_PROVIDERS87)[number] | null =>
  VAULT_PROVIDERS87.find((one) => one.host === plainHost(host)) ?? null

interface Address {
  ok: boolean
  base: string
  completion: string
  /** Why it won't do, in a word for programs. */
  reason: string
}

const ending = '/chat/completions'
const longest = { address: 2048, host: 253 }
const paths = ['', '/v1', '/openai/v1', '/api/v1']

type Rule = (url: URL, host: string, path: string) => boolean
/** From top to bottom: the first that applies is the reason. */
const general: readonly [reason: string, applies: Rule][] = [
  ['https-only', ({ protocol }) => protocol !== 'https:'],
  ['embedded-credentials', ({ username, password }) => Boolean(username || password)],
  ['query-or-fragment', ({ search, hash }) => Boolean(search || hash)],
  ['port-not-allowed', ({ port }) => port !== ''],
  ['bad-host', (_, host) => !host || host.length > longest.host],
  ['private-host', (_, host) => /(?:^|\.)localhost$|\.(?:local|internal)$/.test(host)],
  ['ambiguous-path', ({ pathname }) => /%2f|%5c|%2e|\/\/|\\/i.test(pathname)],
]
const refusals: typeof general = [...general, ['unsupported-path', (_, __, path) => !paths.includes(path)]]

/** The address of a model service in its one form. Which services get a key, the vault decides. */
function normalizeVaultBase87(raw: unknown): Address {
  const { ok, base, reason } = addressIn(raw, refusals, ending)
  return { ok, base, completion: base && base + ending, reason }
}

/** An address of a service in its one form, without what it ends with where something is asked. */
export function addressIn(raw: unknown, rules = general, end = ''): Omit<Address, 'completion'> {
  const refused = (reason: string) => ({ ok: false, base: '', reason })
  const typed = typeof raw === 'string' ? raw.trim() : ''
  const isAddress = typed.length <= longest.address && !/[\0- \\]/.test(typed) && URL.canParse(typed)
  if (!isAddress) return refused('not-a-url')
  const url = new URL(typed)
  const host = plainHost(url.hostname)
  const whole = url.pathname.replace(/\/+$/, '')
  const path = end && whole.endsWith(end) ? whole.slice(0, -end.length) : whole
  const refusal = rules.find(([, applies]) => applies(url, host, path))
  return refusal ? refused(refusal[0]) : { ok: true, base: `https://${host}${path}`, reason: '' }
}

/** The one that is meant, where there is only one. */
function resolveBuiltinModel87(...asked: Parameters<typeof resolveBuiltinCandidates87>): BuiltIn | null {
  const [only, ...others] = resolveBuiltinCandidates87(...asked).filter(({ available }) => available)
  return only && others.every(({ model }) => model === only.model) ? only : null
}

const longestWait = 30_000

/** Before another attempt, of which the first is 1. No two callers come back at the same moment. */
const vaultBackoffMs87 = (attempt?: number): number =>
  Math.floor(Math.min(longestWait, 1000 * 2 ** Math.max(0, (attempt || 1) - 1)) * (1 + Math.random() / 4))

function vaultRetryAfterMs87(told: unknown): number {
  const ms = Number(told)
  return Number.isFinite(ms) && ms > 0 ? Math.min(longestWait, Math.floor(ms)) : 0
}

/** Models that the user has a key for, under their published names. */
export const ownModels = {
  VAULT_PROVIDERS87,
  vaultProvider87,
  vaultProviderForHost87,
  normalizeVaultBase87,
  vaultModelRef87,
  vaultModelId87,
  vaultRefOfModel87,
  vaultModels87List,
  vaultModelGet87,
  vaultModelVerified87,
  vaultModelDisplay87,
  resolveBuiltinModel87,
  resolveBuiltinCandidates87,
  vaultErrorText87,
  vaultBackoffMs87,
  vaultRetryAfterMs87,
  providerVault87,
  saveVaultModel87,
  deleteVaultModel87,
  verifyVaultModel87,
  listVaultModels87,
}
