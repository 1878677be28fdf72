import { addModule } from '#tools/modules'

/** Each library under the key by which it is called; its files are loaded with the first call. */
export const libraries = {
  r2: () => import('#operations/agent-r2/library'),
  r3: () => import('#operations/agent-r3/library'),
  r7: () => import('#operations/build/r7-library'),
  r8: () => import('#operations/build/r8-library'),
  r5: () => import('#operations/mcp-r5/library'),
  r6: () => import('#operations/mcp-r6/library'),
  r9: () => import('#operations/chat/library'),
  r10: () => import('#operations/composer/library'),
  r11: () => import('#operations/voice/library'),
  r12: () => import('#operations/media/library'),
  r13: () => import('#operations/search/library'),
  r14: () => import('#operations/backend/library'),
  r15: () => import('#operations/files/library'),
  r18: () => import('#operations/eval/library'),
  r19: () => import('#operations/integ-r19/library'),
  r20: () => import('#operations/integ-r20/library'),
  r16: () => import('#operations/ui-r16/library'),
  r17: () => import('#operations/ui-r17/library'),
}

for (const [key, load] of Object.entries(libraries)) addModule(key, load)
