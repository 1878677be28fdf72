/*
 * Bundles services, modules and lazy library loaders for programs outside, each loader pairing a
 * short key with the public name its operations appear under.
 */
import { loadLibrary } from '#operations/libraries'
import { R2 } from '#operations/rules/r2'
import { R3 } from '#operations/rules/r3'
import { Providers } from '#operations/services/providers'
import { Relay } from '#operations/services/relay'
import { Library116 } from '#operations/services/workflows'

/** What programs that build on the page find under `Vexora`. */
export { Dispatch168 } from '#operations/dispatch'
export const Services = { Relay, Providers, R2, R3 }
export const Modules = { Library116 }

/** What each library is called there. */
const names = {
  ...{ r2: 'AgentCoreR2', r3: 'AgentCoreR3', r4: 'AgentCoreR4', r5: 'McpCoreR5', r6: 'McpCoreR6' },
  ...{ r7: 'BuildCoreR7', r8: 'BuildCoreR8', r9: 'ChatCoreR9', r10: 'ComposerCoreR10', r11: 'VoiceCoreR11' },
  ...{ r12: 'MediaCoreR12', r13: 'SearchCoreR13', r14: 'BackendCoreR14', r15: 'FilesCoreR15', r16: 'UiCoreR16' },
  ...{ r17: 'UiCoreR17', r18: 'EvalCoreR18', r19: 'IntegCoreR19', r20: 'IntegCoreR20' },
}

/**
 * Building this list loads nothing: `loadLibrary` runs when an entry is called. The first entry
 * asks for r2 and resolves to an object whose one key is AgentCoreR2; its value is undefined if no
 * library comes back.
 */
export const libraries: readonly (() => Promise<object>)[] = Object.entries(names).map(([key, name]) => async () => ({
  [name]: (await loadLibrary(key))?.operations,
}))
