import { addModule } from '#tools/modules'

/** Each library under the key by which it is called; its files are loaded with the first call. */
export const libraries = {
  r2: () => import('#capability/agent-r2/library'),
  r3: () => import('#capability/agent-r3/library'),
  r7: () => import('#capability/build/r7-library'),
  r8: () => import('#capability/build/r8-library'),
  r5: () => import('#capability/mcp-r5/library'),
  r6: () => import('#capability/mcp-r6/library'),
  r9: () => import('#capability/chat/library'),
  r10: () => import('#capability/composer/library'),
  r11: () => import('#capability/voice/library'),
  r12: () => import('#capability/media/library'),
  r13: () => import('#capability/search/library'),
  r14: () => import('#capability/backend/library'),
  r15: () => import('#capability/files/library'),
  r18: () => import('#capability/eval/library'),
  r19: () => import('#capability/integ-r19/library'),
  r20: () => import('#capability/integ-r20/library'),
  r16: () => import('#capability/ui-r16/library'),
  r17: () => import('#capability/ui-r17/library'),
}

for (const [key, load] of Object.entries(libraries)) addModule(key, load)
