/** Operations that are reached by name, through `dispatch.ts` alone. */
export interface Library {
  operations: object
  /**
   * What an operation takes, in order, where it isn't (input, adapters). "adapters" is the caller's set of functions and
   * "input" the whole input; any other name is a field of the input, else one of the set.
   */
  parameters?: Readonly<Record<string, readonly string[]>>
}

/** Each library under the key by which it is called; its files are loaded with the first call. */
export const libraries: Record<string, () => Promise<Library>> = {
  r2: () => import('#operations/agent-r2/library'),
  r3: () => import('#operations/agent-r3/library'),
  r4: () => import('#operations/guard/library'),
  r5: () => import('#operations/mcp-r5/library'),
  r6: () => import('#operations/mcp-r6/library'),
  r7: () => import('#operations/build/r7-library'),
  r8: () => import('#operations/build/r8-library'),
  r9: () => import('#operations/chat/library'),
  r10: () => import('#operations/composer/library'),
  r11: () => import('#operations/voice/library'),
  r12: () => import('#operations/media/library'),
  r13: () => import('#operations/search/library'),
  r14: () => import('#operations/backend/library'),
  r15: () => import('#operations/files/library'),
  r16: () => import('#operations/ui-r16/library'),
  r17: () => import('#operations/ui-r17/library'),
  r18: () => import('#operations/eval/library'),
  r19: () => import('#operations/meta-business/library'),
  r20: () => import('#operations/meta-sdk/library'),
}

export async function loadLibrary(key: string): Promise<Library | null> {
  return Object.hasOwn(libraries, key) ? libraries[key]!() : null
}
