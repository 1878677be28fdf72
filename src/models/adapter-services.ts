import { BROKEN, CA, OSTREL, PX } from '#core/config'
import type { Generation } from '#core/generation'
import { late } from '#core/late'
import { genSignal } from '#core/running'
import { chatModel68 } from '#models/effort'
import { noteWalkLegsDown76 } from '#models/failures'
import { isProviderNotice66 } from '#models/provider-notices'
import type { AdapterServices } from '#models/types'
import { RELAY65 } from '#relay/deployment'
import { lvPost5 } from '#relay/live-view'
import { relayBases76 } from '#relay/nodes'
import { deepseekFetch76, nodeFetch76, type RelayOptions, relayHeaders65 } from '#relay/request'
import { sanitize } from '#render/clean-text'
import { purposeFor } from '#rules/wire/provider-routes'
import { TOOL_MARKER48 } from '#tools/marker'
import { PERM_LOCKED6, permsLoad6, permsSave6 } from '#tools/permission-store'

/** What adapters use of the app, except for what their caller brings along. Addresses are read anew for each call. */
export function servicesFor(given?: Partial<AdapterServices>): AdapterServices {
  return {
    BROKEN,
    CA,
    OSTREL,
    PERM_LOCKED6,
    PX,
    RELAY65,
    TOOL_MARKER48,
    chatModel68,
    genSignal,
    isProviderNotice66,
    lvPost5,
    lvVaultId5: () => late.lvVaultId5?.() ?? '',
    nodeFetch76,
    noteWalkLegsDown76,
    now: Date.now,
    permAsk6: async (...question) => (await late.permAsk6?.(...question)) ?? false,
    permsLoad6,
    permsSave6,
    purposeFor,
    relayBases76,
    // A node without models says 404, which is no model's answer.
    relayFetch76: deepseekFetch76,
    relayHeaders65,
    sanitize,
    toolsBody48,
    vaultAuth76: async () => (await late.vaultAuth76?.()) ?? {},
    ...given,
  }
}

/** What a request tells a model of its tools: nothing, unless the turn may use them. */
function toolsBody48(generation?: Generation | null): ReturnType<AdapterServices['toolsBody48']> {
  const tools = generation?.armed48 ? generation.offered48?.tools : undefined
  return tools?.length ? { tools, tool_choice: 'auto' } : {}
}

/** A request with JSON for the relay or a node. */
export function jsonRequest(
  body: object,
  { relayHeaders65 }: Pick<AdapterServices, 'relayHeaders65'>,
  signal?: AbortSignal,
  headers?: Record<string, string>,
): RelayOptions {
  return {
    method: 'POST',
    headers: relayHeaders65({ 'Content-Type': 'application/json', ...headers }),
    body: JSON.stringify(body),
    signal,
  }
}
