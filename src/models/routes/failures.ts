/*
 * Translates the error codes of the wire into the failures that the rest of the program handles. A
 * table gives each known code its new code, whether trying again may help, and in some cases a
 * sentence for the user built from the route. asFailure looks the code up and adds the status and
 * waiting time where the error has them.
 */
import { providerFailure } from '#models/failures'
import type { WireError } from '#models/routes/request'
import type { ProviderFailure, RouteInUse } from '#models/types'

interface Meaning {
  /** In the words that the walk knows. */
  code: string
  /**
   * Becomes retryable72; left out, it means false.
   */
  mayPass?: true
  /** What only the user can do about it. */
  remedy?(route: RouteInUse): string
}

const refusedKey: Meaning = {
  code: 'PROVIDER_AUTH',
  remedy: ({ displayName }) =>
    `${displayName} refuses the key that is set where Vexora is started. Put in a new one there, or choose another model.`,
}
const isDown: Meaning = { code: 'PROVIDER_DOWN', mayPass: true }
const unknownModel: Meaning = {
  code: 'MODEL_NOT_ALLOWED',
  remedy: ({ displayName, model }) => `${displayName} has no model called “${model}”. Choose another one.`,
}
const notPaid = ({ displayName }: RouteInUse) =>
  `Your account at ${displayName} has nothing left to spend. Top it up there, or choose another model.`

const meanings: Readonly<Record<string, Meaning>> = {
  AUTH: refusedKey,
  MISSING_CREDENTIAL: {
    code: 'PROVIDER_AUTH',
    remedy: ({ displayName }) =>
      `The key for ${displayName} is missing where Vexora is started. Put it in there, or choose another model.`,
  },
  QUOTA: { code: 'PAYMENT_REQUIRED', remedy: notPaid },
  QUOTA_EXCEEDED_CODE: { code: 'BUDGET_EXCEEDED', remedy: notPaid },
  RATE_LIMIT: { code: 'RATE_LIMITED', mayPass: true },
  MODEL_UNSUPPORTED: unknownModel,
  HTTP_404: unknownModel,
  SERVER: isDown,
  TIMEOUT: isDown,
  STREAM_CLOSED: isDown,
  CONTEXT_WINDOW_EXCEEDED: {
    code: 'BAD_REQUEST',
    remedy: ({ model }) =>
      `This chat has become too long for ${model}. Begin a new one, or choose a model that takes in more.`,
  },
  INVALID_REQUEST: { code: 'BAD_REQUEST' },
  MALFORMED_RESPONSE: { code: 'BAD_REQUEST' },
  UNKNOWN: { code: 'BAD_REQUEST' },
}

/** A provider's failure as one of a leg. Stop and a lost connection, which are none, stay as they are. */
export function asFailure(error: WireError, route: RouteInUse): ProviderFailure {
  const { code = '', status, providerRetryAfterMs: wait } = error
  // Handled before the table, which has no entry for it: an empty answer is a kind of its own and
  // needs no route.
  if (code === 'EMPTY_RESPONSE') return providerFailure('empty')
  const isOther = /^HTTP_/.test(code)
  // hasOwn keeps a code such as “constructor” from finding something inherited. HTTP_404 has its
  // own entry, while HTTP_418 falls back to UNKNOWN.
  const meaning = Object.hasOwn(meanings, code) ? meanings[code] : isOther && meanings.UNKNOWN
  if (!meaning) return error
  // The wait is a span and the reset a moment: with a wait of 3000, the reset lies three seconds
  // from now. Status and wait are left out when undefined, but a wait of 0 is kept.
  return providerFailure(meaning.code, {
    code72: meaning.code,
    retryable72: meaning.mayPass === true,
    ...(status !== undefined && { status }),
    ...(wait !== undefined && { soonestReset72: Date.now() + wait }),
    legs72: [{ leg: route.displayName, code: meaning.code }],
    remedy: meaning.remedy?.(route),
  })
}
