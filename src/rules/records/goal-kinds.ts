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

const asksFor = "Ask me a few questions to clarify exactly what I'm after."

/** The title of the sheet, and the message that it begins with. */
export function goalShaping(key: string): { title: string; message: string } {
  const kind = GOAL_CATS173.find((one) => one.key === key && key !== 'something-else')
  const goal = kind ? `a ${kind.label.toLowerCase()} goal` : 'a goal'
  return { title: `Create ${goal}`, message: `Help me create ${goal}. ${asksFor}` }
}

/** Such a talk is to end in a goal that is kept. */
export function shapesGoal(message: string): boolean {
  return message.startsWith('Help me create a') && message.includes(asksFor)
}
