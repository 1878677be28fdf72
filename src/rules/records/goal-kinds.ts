/** What goals are about. Whoever picks one shapes the goal in a chat, where questions are asked. */
export const GOAL_CATS173 = [
  { key: 'health', label: 'Health', icon: 'log' },
  { key: 'relationships', label: 'Relationships', icon: 'people' },
  { key: 'finance', label: 'Finance', icon: 'finance' },
  { key: 'career', label: 'Career', icon: 'career' },
  { key: 'interests', label: 'Interests', icon: 'appearance' },
  { key: 'productivity', label: 'Productivity', icon: 'check' },
  { key: 'something-else', label: 'Something else', icon: 'ideas' },
] as const
