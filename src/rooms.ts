/**
 * The rooms of this folder, from the ground up. A room imports from the floors below and from its own; what it needs
 * from above it calls through `late`, or joins through a table that is kept below.
 */
export const floors = [
  ['rules'],
  ['worker'],
  ['core', 'relay'],
  ['kit'],
  ['chats', 'render', 'models', 'files', 'documents', 'photos', 'memory', 'tools', 'wishes'],
  ['browser', 'builder', 'agents', 'schedule', 'studio', 'voice', 'connectors', 'assistant', 'settings', 'library'],
  ['talk'],
  ['understand'],
  ['turn'],
  ['shell'],
]

/**
 * What only programs from outside call stands beside this folder, in `operations`. It may use every room; of the rooms,
 * this file alone imports from there, and puts it on the page.
 */
export const publisher = 'shell/publish.ts'
