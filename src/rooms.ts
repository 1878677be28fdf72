/**
 * The rooms of this folder, from the ground up. A room imports from the floors below and from its own; what it needs
 * from above it calls through `late`, or joins through a table that is kept below.
 */
export const floors = [
  ['rules'],
  ['worker'],
  ['core', 'relay'],
  ['kit'],
  ['chats', 'render', 'models', 'files', 'memory', 'tools', 'wishes'],
  [
    'browser',
    'builder',
    'agents',
    'schedule',
    'studio',
    'voice',
    'documents',
    'vault',
    'connectors',
    'assistant',
    'settings',
    'capability',
    'library',
  ],
  ['talk'],
  ['understand'],
  ['turn'],
  ['shell'],
]
