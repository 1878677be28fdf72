/*
 * Draws the goals screen and carries out what is pressed, typed or ticked on it. draw() builds the
 * markup afresh from state.goals104 and a few module variables (the open goal, the search, the
 * offered files, a letter being written). The markup names its handlers in data attributes, and
 * these names lead to the entries of presses and changes, which get the ids back as strings. Edits
 * of goals go through change() with a notice, while scheduled jobs are reached through late, whose
 * functions may not be there yet. Ids are looked up anew at each press, since a goal can be gone
 * by then.
 */
import { takeToChat } from '#chats/chat'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Goal } from '#core/records'
import { readyToSay } from '#core/says'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { whenOf } from '#core/when'
import { fileStore20, type ListedFile } from '#files/store'
import { confirmDlg132 } from '#kit/dialogs'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, rowWithButton, settingGroup } from '#kit/setting-rows'
import { change } from '#memory/change-with-undo'
import { letterIn, writeBriefing104, writeReflection104 } from '#memory/goals/goal-letters'
import { shapingMessage } from '#memory/goals/goal-shaping'
import {
  attachFile104,
  createGoal104,
  deleteGoal104,
  detachFile104,
  findSimilar104,
  fixEntry104,
  listGoals104,
  logEntry104,
  mostGoals,
  overlapOf,
  subgoalsOf104,
  timeframeEnded104,
  updateGoal104,
} from '#memory/goals/goals'
import { dayInWords } from '#memory/log/days'
import {
  dayWord,
  emptyLine,
  firstOf,
  line,
  lineFixed,
  lineForm,
  listSearch,
  listTop,
  logOf,
  nameForm,
  openLine,
  recordButton,
  showMore,
  takeLine,
  takeName,
} from '#memory/record-list'
import { showStoredFile } from '#memory/stored-file'
import { GOAL_CATS173 } from '#rules/records/goal-kinds'
import { inQuotes, shorten } from '#rules/text'

/**
 * The part of the state that the edits below touch, handed to change() with each of them.
 */
const goals = ['goals104'] as const
/** So few are seen at a glance. */
const fewEnough = 8

/** A subgoal takes the place of what belongs to its goal. */
let open: string | null = null
/**
 * Holds the query between two drawings. An emptied query brings back the buttons for shaping a
 * goal.
 */
const search = listSearch()
/**
 * One flag for all goals: while a letter is being written for one, the button reads “Writing…” on
 * any goal that is opened, and starts no second letter.
 */
let isWriting = false
/** The files to choose from, once they are asked for. */
let offered: ListedFile[] | null = null

/**
 * Gives undefined for an id that is no longer in the list, which callers have to expect.
 */
const goalOf = (id: string) => state.goals104.list.find((goal) => goal.id === id)

/** Shows one goal with all that belongs to it. */
export function openGoal104(id: string): void {
  // Set before the screen opens, so that the first drawing already has the goal. Unlike a press on
  // a row, this doesn't close a goal that is open already.
  open = id
  late.openSettingsScreen76?.('settings-goals104')
  repaint()
}

export function draw(): Markup {
  // A goal stays in the list if one of its subgoals fits the search, because a subgoal has no row
  // of its own and could not be found otherwise.
  const isWanted = ({ id, title, description }: Goal) =>
    [{ title, description }, ...subgoalsOf104(state.goals104, id)].some((one) =>
      search.holds(`${one.title} ${one.description}`),
    )
  // The search box goes by this full list and not by what the search leaves. With 9 goals and a
  // query that fits one, the box stays, while 8 goals get none.
  const all = listGoals104(state.goals104, { topOnly: true })
  const wanted = all.filter(isWanted)
  const active = wanted.filter(({ status }) => status === 'active')
  // Whatever is not active counts as done here, so no status can drop a goal from both groups.
  const done = wanted.filter(({ status }) => status !== 'active')
  return html`
    <p class="setting-note">What you are working towards. A goal can have subgoals, progress notes, briefing letters and its own files. Deleting a goal removes its subgoals and its scheduled jobs too.</p>
    ${nameForm({ submit: 'addGoal', id: '', field: 'goalsNewTitle104', label: 'A new goal…', button: 'Add goal' })}
    ${all.length > fewEnough && listTop({ id: 'goalSearch104', query: search.query, label: 'Search goals', placeholder: 'Search goals…' })}
    <div id="goalsList104" class="record-part">
      ${wanted.length === 0 && emptyLine(search.query ? `No goal has “${search.query}”.` : 'No goals yet — add one above, or ask in a chat (“I want to learn Swahili by June”).')}
      ${settingGroup('Tracking', firstOf(active, goalRow, open))}
      ${settingGroup('Done', firstOf(done, goalRow, open))}
    </div>
    ${!search.query && drawKinds()}`
}

function drawKinds(): Markup {
  // The key in data-id is what shapeGoal looks up again in the same list.
  const kinds = GOAL_CATS173.map(
    ({ key, label, icon: sign }) =>
      html`<button type="button" class="button" data-press="shapeGoal" data-id="${key}">${icon(sign)}${label}</button>`,
  )
  return html`<section class="setting-group" data-key="kinds">
    <h2>Shape a goal in chat</h2>
    <div class="setting-buttons">${kinds}</div>
    <p class="setting-note">Pick a category — the goal is shaped in chat and created there, not here.</p>
  </section>`
}

function goalRow(goal: Goal): Markup {
  const { id, title, description, status, timeframe, entries, muted } = goal
  const isActive = status === 'active'
  const subgoals = subgoalsOf104(state.goals104, id)
  // With three subgoals of which one is no longer active, the row says “1 of 3 subgoals”.
  const reached = subgoals.filter((one) => one.status !== 'active').length
  // The open id may be that of the goal or of one of its subgoals. Either way the details appear
  // below the row of the top goal.
  const shown = [goal, ...subgoals].find((one) => one.id === open)
  // Parts that don't apply arrive as false or as empty text.
  const about = line(
    timeframe && `by ${dayInWords(timeframe)}${timeframeEnded104(goal, Date.now()) ? ' — time is up' : ''}`,
    subgoals.length > 0 && `${reached} of ${subgoals.length} subgoals`,
    entries.length > 0 && `${entries.length} ${entries.length === 1 ? 'note' : 'notes'}`,
    muted && 'quiet',
    description,
  )
  const row = rowWithButton(actionRow({ title, about, press: 'openGoal', id }), {
    label: isActive ? 'Done' : 'Reopen',
    sign: isActive && 'to-do',
    about: title,
    press: isActive ? 'completeGoal' : 'reopenGoal',
    id,
  })
  // The key is that of the top goal even while a subgoal is shown in it, so the row keeps its
  // identity when one moves between them.
  return html`<div data-key="goal ${id}">${row}${shown && drawGoal(shown)}</div>`
}

function drawGoal(goal: Goal): Markup {
  // Draws a goal and a subgoal alike, but only a goal without a parent gets subgoals and
  // check-ins, which keeps the tree two levels deep on this screen. Letters are listed from the
  // last stored to the first, through a reversed copy that leaves the state's own order alone. A
  // reflection can be asked for once the goal is completed and has none.
  const { id, title, description, timeframe, entries, briefings, reflection, status, muted, files } = goal
  const other = overlapOf(state.goals104, goal)
  const due = timeframe ? `by ${dayInWords(timeframe)}` : 'no date set'
  // Without a parent, or with one that is no longer in the list, there is no way back to draw.
  const parent = goal.parentId && goalOf(goal.parentId)
  return html`<div class="record-detail" data-key="of ${id}">
    ${parent && html`<div>${recordButton(`‹ ${parent.title}`, 'openGoal', parent.id, 'quiet')}</div><h3 dir="auto">${title}</h3>`}
    <p class="setting-note">${line(status, due, muted && 'quiet (no suggestions about this goal)')}</p>
    ${timeframeEnded104(goal, Date.now()) && html`<p class="record-due">Time is up — done, or extend it?</p>`}
    ${other && html`<p class="setting-note">This may overlap with “${other.title}” — they share the same words. Worth combining, or are they separate?</p>`}
    <h3>Progress</h3>
    ${lineForm({ submit: 'logGoal', id, label: 'Log progress…', button: 'Log it', most: 2000 })}
    ${logOf(entries, { fix: 'fixGoalLine', remove: 'unlogGoal' }, id) ?? none('No progress notes yet.')}
    ${!goal.parentId && drawSubgoals(id)}
    ${!goal.parentId && status === 'active' && drawCheckIns(goal)}
    <h3>Files</h3>
    ${files.length > 0 ? html`<ul class="record-log">${files.map((file) => fileLine(id, file))}</ul>` : none('No files attached.')}
    ${drawPicker(goal)}
    <h3>Briefing letters</h3>
    ${briefings.length > 0 ? html`<ul class="record-log">${briefings.toReversed().map((letter) => letterLine(id, letter))}</ul>` : none('No briefing letters yet.')}
    <div>${recordButton(isWriting ? 'Writing…' : 'Write a briefing', 'writeBriefing', id)}</div>
    ${reflection && html`<h3>Reflection</h3><p class="as-written" dir="auto">${reflection}</p>`}
    ${status === 'completed' && !reflection && html`<div>${recordButton('Write a reflection', 'writeReflection', id)}</div>`}
    <h3>Change</h3>
    ${lineForm({ submit: 'renameGoal', id, label: 'Rename…', button: 'Rename', value: title })}
    ${lineForm({ submit: 'dateGoal', id, label: 'Goal date', button: 'Set date', value: timeframe, type: 'date' })}
    ${lineForm({ submit: 'describeGoal', id, label: 'What it is about', button: 'Save', value: description, most: 2000 })}
    <div class="setting-buttons">
      ${recordButton(muted ? 'Unmute suggestions' : 'Mute suggestions', 'muteGoal', id)}
      ${recordButton('Delete', 'deleteGoal', id, 'danger')}
    </div>
  </div>`
}

const none = (text: string) => html`<p class="setting-note">${text}</p>`

function drawSubgoals(id: string): Markup {
  const subgoals = subgoalsOf104(state.goals104, id)
  return html`<h3>Subgoals</h3>
    ${subgoals.length > 0 ? html`<ul class="record-log">${subgoals.map(subgoalLine)}</ul>` : none('No subgoals yet.')}
    ${nameForm({ submit: 'addSubgoal', id, field: 'goalsNewStep', label: 'A step towards it…', button: 'Add subgoal' })}`
}

function subgoalLine(goal: Goal): Markup {
  // The checkbox is answered by changes.subgoal and the title by presses.openGoal, so ticking a
  // step doesn't open it.
  const { id, title, status } = goal
  return html`<li data-key="${id}"><input type="checkbox" name="subgoal" data-id="${id}" aria-label="Done: ${title}" ${status !== 'active' && html`checked`} /><button type="button" class="button quiet" data-press="openGoal" data-id="${id}" dir="auto">${title}</button></li>`
}

/** When Vexora asks by itself how it is going. */
function drawCheckIns({ id, muted }: Goal): Markup | null {
  // Only jobs still to come count: those done or delivered are left out. Until the scheduler has
  // put its function into late, the list is empty.
  const jobs = late.schedulerMirrorRead20?.().filter((job) => job.goalId === id && !job.done && !job.delivered) ?? []
  // A muted goal is offered no new check-in. Jobs it still has are shown all the same, so that
  // they can be ended.
  if (muted && jobs.length === 0) return null
  const words = ({ rule, text }: (typeof jobs)[number]) => line(text, whenOf(rule))
  return html`<h3>Scheduled work</h3>
    ${jobs.length > 0 ? html`<ul class="record-log">${jobs.map((job) => html`<li data-key="${job.localId}"><span dir="auto">${words(job)}</span></li>`)}</ul>` : none('No scheduled jobs belong to this goal yet.')}
    <div>${jobs.length > 0 ? recordButton('End the check-ins', 'endCheckIns', id) : recordButton('Daily check-in at 9:00', 'checkIn', id)}</div>`
}

function fileLine(id: string, { attachmentId20, name }: Goal['files'][number]): Markup {
  // A file without a name goes by its id, so the button never stays blank.
  const title = name || attachmentId20
  return html`<li data-key="${attachmentId20}"><button type="button" class="button quiet" data-press="showFile" data-id="${attachmentId20}" dir="auto">${title}</button><button type="button" class="icon-button" data-press="detachFile" data-id="${id} ${attachmentId20}" title="Remove" aria-label="Remove the file ${title}">✕</button></li>`
}

function letterLine(id: string, letter: Goal['briefings'][number]): Markup {
  const { title, at } = letter
  // Both ids go into one attribute, and the handlers split them at the space. That holds only as
  // long as no id has a space in it.
  const ids = `${id} ${letter.id}`
  return html`<li data-key="${letter.id}"><span dir="auto">${title} <small>${dayWord(at)}</small></span>${recordButton('Show in chat', 'showLetter', ids)}<button type="button" class="icon-button" data-press="deleteLetter" data-id="${ids}" title="Delete" aria-label="Delete the letter ${title}">✕</button></li>`
}

const mostOffered = 10

function drawPicker({ id, files }: Goal): Markup {
  // Null means that nobody has asked for the files yet, which is not the same as an empty list:
  // that one gets the note below.
  if (!offered) return html`<div>${recordButton('Attach from your files', 'offerFiles', id)}</div>`
  // Attached files are taken out before the cut. Of 14 files with 3 attached, 11 are left and 10
  // are shown; cutting first could leave as few as 7.
  const rest = offered
    .filter((one) => !files.some(({ attachmentId20 }) => attachmentId20 === one.id))
    .slice(0, mostOffered)
  if (rest.length === 0)
    return html`<p class="setting-note">No other files are saved on this device — attach one in a chat first.</p>`
  return html`<div class="rows">${rest.map((file) => actionRow({ title: file.name || file.id, press: 'attachFile', id: `${id} ${file.id}` }))}</div>`
}

/** It may have gone in another tab. */
const on = (act: (goal: Goal, element: HTMLElement) => unknown) => (id: string, element: HTMLElement) => {
  // Looks the goal up at the moment of the press and does nothing if it is gone, so the handlers
  // made with this can count on a goal.
  const goal = goalOf(id)
  return goal && act(goal, element)
}

/**
 * Makes the handler for one text field of a goal. An empty date or description is stored as such,
 * but a title can't be emptied.
 */
const update = (notice: string, field: 'title' | 'timeframe' | 'description') =>
  on((goal, form) => {
    const text = takeLine(form)
    // Text that is the same as before makes no change, and so no notice either.
    if (text === goal[field] || (!text && field === 'title')) return
    change(goals, notice, () => updateGoal104(goal, { [field]: text }, Date.now()))
  })

async function add(title: string, parentId: string | null): Promise<boolean> {
  // Only a top goal is compared with those there are. Steps such as “Read a book” may well recur
  // under several goals.
  const [similar] = parentId ? [] : findSimilar104(state.goals104, title)
  const question = `You already have ${inQuotes(similar?.title ?? '')}. Add another one anyway?`
  if (similar && !(await confirmDlg132('Add another one?', question, 'Add anyway', 'primary'))) return false
  // Starts as a refusal and is replaced inside the change, so a change that never ran its step
  // counts as not added. The notice is a function because the outcome is known only after that
  // step.
  let made: ReturnType<typeof createGoal104> = 'too-many'
  const tell = () => (typeof made === 'string' ? '' : `“${shorten(title, 40)}” added`)
  change(goals, tell, () => {
    made = createGoal104(state.goals104, { title, parentId }, Date.now())
  })
  // Read right after change(), so the step has to have run by then. Any string stands for a
  // refusal, and a goal for success.
  const isAdded = typeof made !== 'string'
  if (!isAdded) notify20('action', `There is room for ${mostGoals} goals and subgoals — delete one first.`)
  return isAdded
}

const addFrom = async (id: string, form: HTMLElement) => {
  // The form for top goals has an empty id, which becomes a null parent. The field is cleared only
  // once the goal is added: whoever answers no to the question about a similar goal keeps the
  // typed name.
  const title = takeName(form, { label: 'goal name' })
  if (title && (await add(title, id || null))) (form as HTMLFormElement).reset()
}

/**
 * The names here must match those in data-press and data-submit in the markup. The first argument
 * is the element's data-id, with two ids in it where a line belongs to a goal.
 */
export const presses = {
  more: showMore,
  addGoal: addFrom,
  addSubgoal: addFrom,
  async shapeGoal(id: string) {
    // The id comes from the buttons of drawKinds, so the kind is there. A label “Health” would
    // give “Create a health goal”, while something-else needs wording of its own.
    const { key, label } = GOAL_CATS173.find((kind) => kind.key === id)!
    const title = `Create ${key === 'something-else' ? 'a goal' : `a ${label.toLowerCase()} goal`}`
    const about =
      "First, we'll refine the goal together in chat. I'll ask a few questions to clarify exactly what you're after. Once it's set, I'll track your progress here."
    if (!(await confirmDlg132(title, about, "Let's do it", 'primary'))) return
    // Nothing is taken to the chat before this wait is over. The open chat is asked for again
    // afterwards, since it may be another one by then.
    await readyToSay(openChat())
    takeToChat(shapingMessage(key, openChat()))
  },
  openGoal(id: string) {
    // The same press opens and closes. The offered files go too, or the picker opened for one goal
    // would stand open in the next.
    open = open === id ? null : id
    offered = null
  },
  showFile: showStoredFile,
  async offerFiles() {
    // Newest first, so that the cut in drawPicker keeps the latest files.
    offered = (await fileStore20.listAll()).sort((one, other) => other.ts - one.ts)
  },
  attachFile(ids: string) {
    const [id = '', fileId] = ids.split(' ')
    // The file is taken from the list that was offered. If that list or the goal is gone, nothing
    // is attached, and the picker closes either way.
    const [goal, file] = [goalOf(id), offered?.find((one) => one.id === fileId)]
    if (goal && file) change(goals, 'File attached', () => attachFile104(goal, file, Date.now()))
    offered = null
  },
  detachFile(ids: string) {
    const [id = '', fileId = ''] = ids.split(' ')
    const goal = goalOf(id)
    if (goal) change(goals, 'File removed', () => detachFile104(goal, fileId, Date.now()))
  },
  completeGoal: on((goal) => {
    // The last function ends the goal's scheduled jobs, so that nobody is asked about a goal
    // already reached.
    change(
      goals,
      `“${goal.title}” is done`,
      () => updateGoal104(goal, { status: 'completed' }, Date.now()),
      () => late.cancelGoalJobs104?.(goal.id),
    )
    // As after a word in a chat. It waits until the model has nothing else to do.
    if (!goal.reflection) void guard('Looking back on a goal', () => writeReflection104(goal.id), undefined)
  }),
  checkIn: (id: string) => late.scheduleGoalCheckin104?.(id),
  endCheckIns: (id: string) => late.cancelGoalJobs104?.(id),
  muteGoal: on((goal) => {
    // Muting ends the scheduled jobs too. Unmuting doesn't bring them back: the goal is then
    // offered a new daily check-in.
    const muted = !goal.muted
    change(
      goals,
      muted ? 'No more suggestions for it' : 'Suggestions are back',
      () => updateGoal104(goal, { muted }, Date.now()),
      () => (muted ? late.cancelGoalJobs104?.(goal.id) : undefined),
    )
  }),
  reopenGoal: on((goal) =>
    change(goals, `“${goal.title}” is open again`, () => updateGoal104(goal, { status: 'active' }, Date.now())),
  ),
  logGoal: on((goal, form) => {
    const text = takeLine(form)
    // The field is emptied only if change() reports success, so a note that was not stored is
    // still there to send again.
    if (text && change(goals, 'Progress logged', () => logEntry104(goal, text, Date.now()))) {
      ;(form as HTMLFormElement).reset()
    }
  }),
  openLine,
  fixGoalLine: lineFixed(goals, (id, entryId, text) => {
    // False tells lineFixed that nothing was put right, because the goal is gone or fixEntry104
    // says so.
    const goal = goalOf(id)
    return goal !== undefined && fixEntry104(goal, entryId, text, Date.now())
  }),
  unlogGoal(ids: string) {
    const [id = '', entryId] = ids.split(' ')
    const goal = goalOf(id)
    if (!goal) return
    // The list is replaced here directly and not through a function of the goals module, so the
    // time of the update has to be set by hand.
    change(goals, 'Line deleted', () => {
      goal.entries = goal.entries.filter((entry) => entry.id !== entryId)
      goal.updatedAt = Date.now()
    })
  },
  renameGoal: update('Goal renamed', 'title'),
  dateGoal: update('Date set', 'timeframe'),
  describeGoal: update('Goal changed', 'description'),
  deleteGoal: on((goal) => {
    // After an open subgoal is deleted, its goal opens. A top goal has null as its parent, which
    // closes the details.
    if (open === goal.id) open = goal.parentId
    change(
      goals,
      `“${goal.title}” deleted`,
      () => deleteGoal104(state.goals104, goal.id),
      () => late.cancelGoalJobs104?.(goal.id),
    )
  }),
  async writeBriefing(id: string) {
    if (isWriting) return
    isWriting = true
    // Painted at once, so that “Writing…” shows during the wait.
    repaint()
    // A failure becomes null and doesn't throw, so the flag below is lowered in any case and the
    // button works again.
    const letter = await writeBriefing104(id).catch(() => null)
    isWriting = false
    if (!letter) notify20('action', 'The briefing could not be written just now — try again.')
  },
  // Not waited for: the press is over at once, and the text shows when the goal is drawn after it
  // was stored.
  writeReflection: (id: string) => void writeReflection104(id),
  async showLetter(ids: string) {
    const [id = '', letterId] = ids.split(' ')
    const goal = goalOf(id)
    const letter = goal?.briefings.find((one) => one.id === letterId)
    const chat = openChat()
    // A goal or letter that has gone is passed over in silence, but a missing chat is told, since
    // the user can open one.
    if (!goal || !letter) return
    if (!chat) return void notify20('action', 'Open a chat first.')
    // Settings close first, so that the chat is in view when the letter arrives in it.
    late.closeSettings76?.()
    await postAssistant20(chat, letter.title, await letterIn(chat, goal, letter))
  },
  deleteLetter(ids: string) {
    const [id = '', letterId] = ids.split(' ')
    const goal = goalOf(id)
    if (!goal) return
    change(goals, 'Letter deleted', () => {
      goal.briefings = goal.briefings.filter((letter) => letter.id !== letterId)
      goal.updatedAt = Date.now()
    })
  },
}

export const changes = {
  // The state of the checkbox comes as text: empty means unticked and makes the subgoal active
  // again, anything else completes it.
  subgoal(isDone: string, field: HTMLElement) {
    const goal = goalOf(field.dataset.id!)
    if (!goal) return
    change(goals, isDone ? 'Subgoal done' : 'Subgoal opened again', () =>
      updateGoal104(goal, { status: isDone ? 'completed' : 'active' }, Date.now()),
    )
  },
}

export const inputs = {
  search: search.set,
}

export function closed(): void {
  // The next visit starts with the plain list. isWriting is left as it is, because a letter may
  // still be on its way and lowers the flag itself.
  open = null
  offered = null
  search.set()
}
