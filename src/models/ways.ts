import { BROKEN, CA, OSTREL, PX } from '#core/config'
import { late } from '#core/late'
import { backupModels } from '#models/backup-services'
import { pinnedModel76 } from '#models/catalogue'
import { isSetUp } from '#models/is-set-up'
import { maxTokensFor156 } from '#models/model-facts'
import { pickedModel76 } from '#models/picked-model'
import type { KeylessLeg, Leg, ProviderFailure, RelayOptions, TurnContext, Walk } from '#models/types'
import { latestTongue } from '#rules/language/languages'
import { shortCode } from '#rules/language/short-code'
import { PATIENCE } from '#rules/wire/patience'

const canStream = (walk: Walk) => walk.onText !== undefined
/** It answers through the live-view worker, which passes on words alone. */
export const hasOwnModel = (walk: Walk): boolean => effectiveModel85(walk) === 'custom' || vaultRef(walk) !== ''

/**
 * Every way to a model, in the order in which they are tried. First pass, retries, last resort and continuations all
 * read this table.
 */
export const legs: readonly Leg[] = [
  {
    id: 'custom',
    level: 0,
    cap: PATIENCE.page.whole,
    takesFiles: true,
    keepsModel: true,
    rides: (walk) => effectiveModel85(walk) === 'custom',
    ask: ownModel('custom', ({ adapters }, call) => adapters.custom(call, undefined)),
  },
  {
    id: 'vault87',
    level: 0,
    cap: PATIENCE.page.whole,
    takesFiles: true,
    keepsModel: true,
    rides: (walk) => vaultRef(walk) !== '',
    ask: ownModel('vault87', (walk, call) => walk.adapters.vault(call, { vaultRef: vaultRef(walk) })),
  },
  {
    id: 'unified-stream',
    level: 0,
    cap: PATIENCE.page.firstWord,
    streams: true,
    takesFiles: true,
    keepsModel: true,
    behindRelay: true,
    rides: (walk) => canStream(walk) && !hasOwnModel(walk),
    ask: (walk, call) => walk.adapters.relay(call, relayOptions(walk)),
  },
  {
    id: 'unified',
    level: 0,
    cap: PATIENCE.page.whole,
    takesFiles: true,
    keepsModel: true,
    behindRelay: true,
    rides: (walk) => !hasOwnModel(walk),
    ask: (walk, call) => walk.adapters.relay(call, relayOptions(walk)),
  },
  {
    id: 'pollinations-stream',
    level: 0,
    cap: PATIENCE.page.firstWord,
    streams: true,
    takesFiles: true,
    behindRelay: true,
    rides: (walk) => canStream(walk) && isSetUp('pollinations'),
    ask: ({ adapters }, call) => adapters.pollinations(call, undefined),
  },
  {
    id: 'pollinations',
    level: 0,
    cap: PATIENCE.page.whole,
    takesFiles: true,
    behindRelay: true,
    rides: () => isSetUp('pollinations'),
    ask: ({ adapters }, call) => adapters.pollinations(call, undefined),
  },
  {
    id: 'tokenharbor',
    level: 2,
    cap: PATIENCE.page.whole,
    behindRelay: true,
    rides: () => isSetUp('tokenharbor'),
    ask: ({ adapters }, call) => adapters.relayLeg(call, backupModels.tokenharbor),
  },
  {
    id: 'zai',
    level: 2,
    cap: PATIENCE.page.whole,
    behindRelay: true,
    rides: () => isSetUp('zai'),
    ask: ({ adapters }, call) => adapters.relayLeg(call, backupModels.zai),
  },
  {
    id: 'gemini',
    level: 2,
    cap: PATIENCE.page.whole,
    behindRelay: true,
    rides: () => isSetUp('gemini'),
    ask: ({ adapters }, call) => adapters.gemini(call, {}),
  },
  keyless('ostrel', 2, () => OSTREL),
  keyless('broken', 3, () => BROKEN),
  keyless('curious', 3, () => CA),
  keyless('prexzy', 3, () => PX),
]

/** Rides only where the deployment names the service, since it would get the user's words inside an address. */
function keyless(id: KeylessLeg, level: number, address: () => string): Leg {
  const cap = PATIENCE.page.keyless[id]
  return { id, level, cap, rides: () => address() !== '', ask: ({ adapters }, call) => adapters.keyless(call, id) }
}

/** How the user's own model fails is kept, since only the user can put it right. */
function ownModel(leg: 'custom' | 'vault87', ask: Leg['ask']): Leg['ask'] {
  return (walk, call) =>
    ask(walk, call).catch((error: ProviderFailure) => {
      walk.ownFailure = { leg, code72: error.code72 ?? '', status: error.status ?? 0 }
      throw error
    })
}

/** The model that is to answer: the one that always answers, the agent's, the chat's, or whichever the relay takes. */
export function effectiveModel85({ agentModel, chat }: Pick<Walk, 'agentModel' | 'chat'>): string {
  return pinnedModel76() || agentModel || (chat && pickedModel76(chat)) || ''
}

function vaultRef(walk: Walk): string {
  return late.vaultRefOfModel87?.(effectiveModel85(walk)) ?? ''
}

/** Nobody could answer in the place of the model that is asked first. */
export function isAlone(walk: Walk): boolean {
  return pinnedModel76() !== '' || legs.every((leg) => leg.keepsModel || !leg.rides(walk))
}

/** The relay then leaves out the services that may see nothing of a file, nor of the talk about it. */
export function holdsFiles({ fileCtx, chatTainted, toolFileDerived }: TurnContext): boolean {
  return fileCtx !== '' || chatTainted || toolFileDerived
}

/** What the relay is told for its own walk. */
export function relayOptions(walk: Walk): RelayOptions {
  const { chat, context } = walk
  const model = effectiveModel85(walk)
  // "Off" asks for nothing beyond what the model does by itself. To a server it would forbid all thinking.
  const effort = (chat && late.effectiveEffort129?.(chat)) || undefined
  return {
    model,
    maxTokens: maxTokensFor156(model),
    pin: pinnedModel76() !== '',
    purpose: 'chat',
    fileTurn: holdsFiles(context),
    sessionId: chat?.id,
    // Where no model is connected, the relay says itself how that is done.
    language: chat ? (latestTongue(chat.messages) ?? shortCode(navigator.language)) : undefined,
    effort: effort === 'off' ? undefined : effort,
    temperature: walk.temperature,
    affinity: chat?.parentChatId,
  }
}
