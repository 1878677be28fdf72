/*
 * Presses through the goals screen without a browser user: handlers in presses are called
 * directly, draw() is rendered into a main element, and the result is read back from the DOM and
 * from state.goals104. Which goal is open lives in the screen's module and not in the state, so it
 * outlasts a test, and closed() has to run before each one beside the fresh state. A test has to
 * paint again after a press before it can see what the press did.
 */
import { beforeEach, expect, test } from 'vitest'
import { state } from '#core/state'
import { paint } from '#kit/markup'
import { renew } from '#kit/renew'
import { createGoal104, logEntry104 } from '#memory/goals/goals'
import { closed, draw, presses } from '#memory/goals/goals-screen'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

let body: HTMLElement
beforeEach(() => {
  freshState()
  openPage()
  closed()
  body = document.createElement('main')
})

function make(title: string, parentId: string | null = null): string {
  const goal = createGoal104(state.goals104, { title, parentId }, Date.now())
  // A string in place of a goal means none was made, so the test stops here and not at a later,
  // less clear expectation.
  if (typeof goal === 'string') throw new Error(goal)
  return goal.id
}

/** What can be changed now. */
function shown(): string | undefined {
  paint(body, draw())
  const titles = body.querySelectorAll<HTMLInputElement>('[data-submit="renameGoal"] input')
  // The rename form is part of an open goal's details, so two of them would mean two goals open at
  // once. None gives undefined.
  expect(titles.length).toBeLessThan(2)
  return titles[0]?.value
}

test('a subgoal has all that a goal has but subgoals and check-ins, and leads back to its goal', () => {
  const goal = make('Marathon')
  const subgoal = make('Run 10 km', goal)
  make('Sing')
  presses.openGoal(goal)
  expect(shown()).toBe('Marathon')
  const has = () =>
    ['logGoal', 'addSubgoal', 'checkIn'].filter((name) =>
      body.querySelector(`[data-submit=${name}], [data-press=${name}]`),
    )
  expect(has()).toEqual(['logGoal', 'addSubgoal', 'checkIn'])

  const way = body.querySelector<HTMLElement>('.record-log [data-press="openGoal"]')!
  presses.openGoal(way.dataset.id!)
  expect([shown(), ...has()]).toEqual(['Run 10 km', 'logGoal'])
  const back = body.querySelector<HTMLElement>('.record-detail [data-press="openGoal"]')!
  expect([back.textContent, back.dataset.id]).toEqual(['‹ Marathon', goal])
  // Deleting the open subgoal opens its parent, so Marathon shows without another press.
  presses.deleteGoal(subgoal, body)
  expect(shown()).toBe('Marathon')
  // A second press on the open goal closes it.
  presses.openGoal(goal)
  expect(shown()).toBeUndefined()
})

test('a goal needs a name, and says so until it has one', async () => {
  document.body.append(body)
  renew(body, draw())
  const form = () => body.querySelector<HTMLFormElement>('[data-submit="addGoal"]')!
  const field = () => form().querySelector('input')!
  const said = () => [body.querySelector('[role="alert"]')?.textContent, field().getAttribute('aria-invalid')]
  // The empty id is that of the form for top goals, and becomes a null parent.
  await presses.addGoal('', form())
  renew(body, draw())
  expect(said()).toEqual(['Enter a goal name first.', 'true'])
  field().value = 'Sing'
  await presses.addGoal('', form())
  renew(body, draw())
  expect(said()).toEqual(['', null])
  expect([state.goals104.list.map(({ title }) => title), field().value]).toEqual([['Sing'], ''])
})

test('a progress note is put right where it stands, and keeps its day', () => {
  const id = make('Marathon')
  const goal = state.goals104.list[0]!
  logEntry104(goal, 'Ran 50 km', 1000)
  const [entry] = goal.entries
  presses.openGoal(id)
  // Goal and entry travel as one string with a space between them.
  presses.openLine(`${id} ${entry!.id}`)
  paint(body, draw())
  const form = body.querySelector<HTMLFormElement>('[data-submit="fixGoalLine"]')!
  const field = form.querySelector('input')!
  expect(field.value).toBe('Ran 50 km')
  field.value = 'Ran 5 km'
  presses.fixGoalLine(form.dataset.id!, form)
  // The entry keeps its id and its time of 1000, though the fix is made much later.
  expect(goal.entries).toEqual([{ ...entry, text: 'Ran 5 km', at: 1000 }])
  paint(body, draw())
  expect(body.querySelector('[data-submit="fixGoalLine"]')).toBeNull()
})
