/*
 * Registers the settings entries for what the assistant keeps, in one call that runs when the
 * module is imported. Each entry has a `value` function for its short status text and a `load`
 * function that imports its screen. Because both are functions, counts are taken from the state at
 * the time of the call, and no screen is imported here before its `load` runs. A count of zero
 * gives an empty text, and entries made of several parts drop the empty ones before joining the
 * rest.
 */
import { countDevice } from '#core/device-store'
import { state } from '#core/state'
import { addSettings } from '#kit/settings-table'
import { activeGoals } from '#memory/goals/active-goals'

/**
 * Gives '' for 0, '1 fact' for 1 and '3 facts' for 3. Callers pass the same word twice where it
 * doesn't change with the number, as in '2 open'.
 */
const counted = (count: number, one: string, many: string) => (count > 0 ? `${count} ${count === 1 ? one : many}` : '')

addSettings(
  {
    id: 'settings-memory',
    title: 'Memory',
    about: 'What Vexora remembers about you',
    icon: 'memory',
    group: 'assistant',
    place: 3,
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
    section: 'goals',
    value: () => counted(activeGoals(), 'active', 'active'),
    words: 'aims progress steps briefing',
    load: () => import('#memory/goals/goals-screen'),
  },
  {
    id: 'settings-tasks104',
    panel: 'tasks163',
    row: 'tasksRow104',
    back: 'tasksBack104',
    title: 'Tasks',
    about: 'What you have to see to',
    icon: 'check',
    under: 'settings-library105',
    // Whatever isn't done counts as open, so a status added later would be counted here too.
    value: () => counted(state.tracked104.list.filter(({ status }) => status !== 'done').length, 'open', 'open'),
    words: 'track commitments todo deliveries reservations projects due',
    load: () => import('#memory/lists/tasks-screen'),
  },
  {
    id: 'settings-ideas105',
    panel: 'ideas163',
    row: 'ideasRow105',
    back: 'ideasBack105',
    title: 'Ideas',
    about: 'Ideas saved from chats, ready to build',
    icon: 'ideas',
    section: 'ideas',
    value: () => counted(state.ideas105.list.filter(({ status }) => status !== 'published').length, 'open', 'open'),
    valueId: 'ideasCount105',
    load: () => import('#memory/goals/ideas-screen'),
  },
  {
    id: 'settings-feed104',
    panel: 'feed163',
    row: 'feedRow104',
    back: 'feedBack104',
    title: 'Feed',
    about: 'Short notes written for you',
    icon: 'feed',
    section: 'feed',
    // Three unread posts and pending drafts on two subjects give '3 unread · 2 suggestions'. With
    // nothing unread the first part is `false`, which the filter drops along with empty texts.
    value() {
      const { isOff, posts, queue } = state.feed104
      const unread = posts.filter(({ seen }) => !seen).length
      // Counts subjects rather than drafts: two pending drafts with the same `subjectKey` are one
      // suggestion.
      const waiting = new Set(queue.filter(({ status }) => status === 'pending').map(({ subjectKey }) => subjectKey))
        .size
      const news = [unread > 0 && `${unread} unread`, counted(waiting, 'suggestion', 'suggestions')]
      // A feed that is switched off says so, whatever is still unread or waiting in it.
      return isOff ? 'Off' : news.filter(Boolean).join(' · ')
    },
    valueId: 'feedCount104',
    words: 'notes news suggestions interests brief instructions',
    load: () => import('#memory/feed/feed-screen'),
  },
  {
    id: 'settings-meetings',
    title: 'Meetings',
    about: 'What was said, and what was decided',
    icon: 'calendar',
    under: 'settings-library105',
    value: () => counted(state.meetings105.list.length, 'meeting', 'meetings'),
    words: 'recap decisions follow-up attendees',
    load: () => import('#memory/notes/meetings-screen'),
  },
  {
    id: 'settings-glossary',
    panel: 'glossary163',
    back: 'glossaryBack',
    title: 'Translation glossary',
    about: 'Words that always translate the same way',
    icon: 'translate',
    under: 'settings-advanced',
    value: () => counted(state.translationGlossary76.length, 'term', 'terms'),
    load: () => import('#memory/facts/glossary-screen'),
  },
  {
    id: 'settings-life98',
    panel: 'life163',
    row: 'lifeLogRow98',
    back: 'lifeLogBack98',
    title: 'Budget & health',
    about: 'Spending, sport and sleep, on this device only',
    icon: 'log',
    under: 'settings-library105',
    // Spending is counted by a piece of JSON without a space after the colon, the way
    // `JSON.stringify` writes it. Health is the remainder, so an entry of any other kind lands
    // there: 7 entries with 2 of the budget kind give '2 spending · 5 health'. When there are no
    // entries, `all &&` skips the second count and both parts are empty.
    value() {
      const all = countDevice('vexora_life_notes_v1:')
      const spending = all && countDevice('vexora_life_notes_v1:', '"kind":"budget"')
      return [counted(spending, 'spending', 'spending'), counted(all - spending, 'health', 'health')]
        .filter(Boolean)
        .join(' · ')
    },
    words: 'life log money running steps weight heart track count',
    load: () => import('#memory/log/life-screen'),
  },
  {
    id: 'settings-study76',
    panel: 'study163',
    row: 'studyNotesRow76',
    back: 'studyNotesBack76',
    title: 'Study notes',
    about: 'The notes and drafts of your courses',
    icon: 'study',
    under: 'settings-library105',
    // An `activeId` that matches no course leaves the name undefined, and the text is then the
    // count alone, '2 courses' instead of '2 courses · Biology'.
    value() {
      const { courses, activeId } = state.studyShelf91
      const active = courses.find(({ id }) => id === activeId)
      return [counted(courses.length, 'course', 'courses'), active?.name].filter(Boolean).join(' · ')
    },
    words: 'lecture homework exam draft school university',
    load: () => import('#memory/notes/study-screen'),
  },
)
