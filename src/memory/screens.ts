import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { activeGoals } from '#memory/active-goals'

const counted = (count: number, one: string, many: string) => (count > 0 ? `${count} ${count === 1 ? one : many}` : '')

addSettings(
  {
    id: 'settings-memory',
    title: 'Memory',
    about: 'What Vexora remembers about you',
    icon: 'memory',
    group: 'stuff',
    place: 1,
    value: () => counted(state.facts.length, 'fact', 'facts'),
    words: 'facts notes forget delete remember import export activity recap',
    load: () => import('#memory/memory-screen'),
  },
  {
    id: 'settings-goals104',
    panel: 'goals163',
    row: 'goalsRow104',
    back: 'goalsBack104',
    title: 'Goals',
    about: 'What you are working towards',
    icon: 'goals',
    group: 'stuff',
    place: 2,
    value: () => counted(activeGoals(), 'active', 'active'),
    words: 'aims progress steps briefing',
    load: () => import('#memory/goals-screen'),
  },
  {
    id: 'settings-tasks104',
    panel: 'tasks163',
    row: 'tasksRow104',
    back: 'tasksBack104',
    title: 'Tasks',
    about: 'What you have to see to',
    icon: 'check',
    group: 'stuff',
    place: 3,
    value: () => counted(state.tracked104.list.filter(({ status }) => status !== 'done').length, 'open', 'open'),
    words: 'track commitments todo deliveries reservations projects due',
    load: () => import('#memory/tasks-screen'),
  },
)
