/** Operations that are reached by name, through the registry alone. */
export interface Module {
  operations: object
  /**
   * What an operation takes, in order, where it isn't (input, adapters). "adapters" is the caller's set of functions and
   * "input" the whole input; any other name is a field of the input, else one of the set.
   */
  parameters?: Readonly<Record<string, readonly string[]>>
}

const modules = new Map<string, () => Promise<Module>>()

/** Whoever brings a module adds its row in `offers.ts`; its file is loaded at the first call. */
export function addModule(key: string, load: () => Promise<Module>): void {
  modules.set(key, load)
}

export async function loadModule(key: string): Promise<Module | null> {
  return (await modules.get(key)?.()) ?? null
}

addModule('r4', async () => {
  const { AgentCoreR4: operations, parameters } = await import('#tools/guard/library')
  return { operations, parameters }
})
