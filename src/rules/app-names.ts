/** What the app calls its own parts, on every screen and in every answer. One thing has one name. */
export const appNames = {
  answering: 'How Vexora answers',
  services: 'Connected services',
  browser: 'Browser',
  reminders: 'Reminders & routines',
  chatCopies: 'Chat copies',
  sameModel: 'Always the same model',
  sorter: 'Sort messages',
} as const
