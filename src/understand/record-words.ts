import { state } from '#core/state'
import { lifeLog98List } from '#memory/life-log'
import { type LogOrder, logOrder, logQuestion } from '#memory/log-words'
import { pointsBack } from '#rules/asks/pointing'
import { contentWords104 } from '#rules/language/titles'
import { anyOf } from '#rules/phrases'
import { measureOf, metricNamed } from '#rules/records/measures'
import { keepTurn } from '#understand/keep-words'
import { listsWhatWasSaid, listTurn, studyTurn } from '#understand/own-lists'
import { removalTurn } from '#understand/removals'
import type { Understanding } from '#wishes/intents'

/**
 * What people say when they want something kept, or ask for what they keep. Whoever has one slow model pays half a minute
 * for each message that is read at length, so a noun alone does not do: "ideas for dinner" are no ideas that were saved.
 */
const plainly = anyOf(
  `log it, log this, log that, keep track, start tracking, stop tracking, track my, track the, note that, note this, note down,
  make a note, take a note, add a note, note to self, jot down, write that down, write this down, to my notes, my notes, my note, my goal,
  my goals, as a goal, a goal of mine, new goal, my idea, my ideas, as an idea, saved idea, saved ideas, my tasks, my task list,
  my workload, my to-dos, my todos, meeting notes, minutes of the meeting, my meetings, record the meeting, notes of this meeting, notes of the meeting, notes on this meeting, keep this, i spent,
  my weight, i weigh, i slept, my log, life log, my feed, in the feed, the feed about, vexora feed, no more notes, no more suggestions, stop suggesting,
  notiere, notier, notiz, notizen, trag ein, trage ein, trag das ein, schreib auf, schreib das auf, behalte im blick, verfolge,
  mein ziel, meine ziele, meinem ziel, als ziel, neues ziel, meine idee, meine ideen, als idee, meine aufgaben, protokolliere,
  protokoll, besprechungsnotizen, ausgegeben, ich wiege, ich habe geschlafen,
  mein feed, meinen feed, meinem feed, im feed, keine notizen mehr, keine vorschläge mehr,
  anota, anotar, apunta, apúntalo, anótalo, regístralo, registra, toma nota, mis notas, mi nota, mi objetivo, mis objetivos,
  mi meta, mis metas, como objetivo, como meta, mi idea, mis ideas, como idea, mis tareas, haz seguimiento, acta de la reunión,
  he gastado, gasté, peso, he dormido, mi feed, en el feed, no más notas, no más sugerencias,
  note-le, prends note, prends en note, mes notes, ma note, mon objectif, mes objectifs, comme objectif, mon idée, mes idées,
  comme idée, mes tâches, compte rendu, j'ai dépensé, je pèse, j'ai dormi, mon feed, dans le feed,
  annota, i miei obiettivi, le mie note, anote, minhas notas, minhas metas`,
  'i',
)
/** These put no blanks between words. */
const inOtherScripts =
  /记下|记一下|记录|笔记|我的目标|设为目标|我的想法|我的任务|会议记录|花了|体重|我的\s?[Ff]eed|メモ|記録して|私の目標|私のアイデア|議事録/

const around =
  /^\s*(?:(?:can|could|would) you\s+|kannst du\s+|please\s+|bitte\s+)?(?:track|tracke|log|logge|trag|trage)\s|eintragen\s*[?.!]*\s*$|(?<!\w)(?:(?:make|set|turn)\s[^.?!\n]{1,80}\sa goal|(?:save|keep)\s[^.?!\n]{0,80}\s(?:idea|note)|(?:mach|setz)\S*\s.{1,80}\szu(?:m| einem| meinem) ziel)(?!\w)/i

/** "Add a task: call Mum", "new idea: …" */
const creates =
  /^\s*(?:please\s+|bitte\s+|por favor,?\s+)?(?:(?:add|create|save|new)\s+(?:an?\s+)?(?:new\s+)?(?:task|to-?do|goal|idea)(?!\s+(?:list|description|for|about))|(?:neue[s]?|erstell\S*|leg\S*)\s+(?:eine?\s+)?(?:neue[s]?\s+)?(?:aufgabe|ziel|idee)|(?:nueva|añade|agrega|crea)\s+(?:una\s+)?(?:nueva\s+)?(?:tarea|meta|idea)|(?:新|添加|增加|创建)(?:一个|个)?(?:任务|目标|想法))(?!\p{Script=Latin})/iu

/** Of something that is kept already, they say what has become of it. */
const becomes = anyOf(
  `done, finished, finish, completed, complete, reached, arrived, came, booked, paid, renewed, cancelled, canceled, blocked, stuck,
  postpone, extend, rename, delete, reopen, progress, log, step, steps, recap, briefing,
  erledigt, fertig, geschafft, erreicht, angekommen, gebucht, bezahlt, verschiebe, verlängere, lösche, fortschritt,
  hecho, terminado, terminé, acabé, llegó, pagado, pagué, reservado, borra, aplaza, avance,
  fini, terminé, arrivé, payé, réservé, supprime, reporte`,
  'i',
)
const becomesInOtherScripts = /完成|做完|到了|取消|删除|終わった|届いた|削除/
const decided = anyOf(
  `we decide, we decided, we agree, we agreed, was decided, was agreed, decisions, meeting, follow-up, attendees,
  beschlossen, entschieden, vereinbart, besprechung, decidimos, acordamos, decidido, reunión, décidé, convenu, réunion`,
  'i',
)
const decidedInOtherScripts = /决定|会议|決めた|会議/

/** A model that is only asked to talk would gladly say that it's gone. */
const removes = anyOf(
  `delete, remove, forget, erase, scrap, drop, throw away, get rid of, lösche, lösch, löschen, entferne, entfern, vergiss, streiche, streich,
  wirf, borra, elimina, quita, olvida, supprime, efface, oublie, enlève, cancella, elimina, apaga`,
  'i',
)
const removesInOtherScripts = /删除|删掉|去掉|忘掉|削除|消して/

const longest = 2000

/** A model then reads the message at length, to find out what is to be kept or found. */
export function maySpeakOfRecords(text: string): boolean {
  if (text.length > longest) return false
  if ([plainly, around, creates, inOtherScripts].some((words) => words.test(text)) || listsWhatWasSaid(text))
    return true
  if (state.meetings105.list.length > 0 && (decided.test(text) || decidedInOtherScripts.test(text))) return true
  if ((removes.test(text) || removesInOtherScripts.test(text)) && namesAny(text)) return true
  return (becomes.test(text) || becomesInOtherScripts.test(text)) && namesOne(text)
}

function namesAny(text: string): boolean {
  const { goals104, tracked104, ideas105, meetings105, notes74 } = state
  const kept = [...goals104.list, ...tracked104.list, ...ideas105.list, ...meetings105.list, ...notes74]
  const isLogged = lifeLog98List().length > 0 && metricNamed(text) !== ''
  return isLogged || kept.some(({ title }) => isNamed(title, text, contentWords104(text)))
}

/** A telling word of something that the user works on. */
function namesOne(text: string): boolean {
  const said = contentWords104(text)
  const open = [
    ...state.goals104.list.filter(({ status }) => status === 'active'),
    ...state.tracked104.list.filter(({ status }) => status !== 'done'),
  ]
  return open.some(({ title }) => isNamed(title, text, said))
}

/** "The kite" of "Sell kites online". */
function isNamed(title: string, text: string, said: ReadonlySet<string>): boolean {
  if (title !== '' && text.includes(title)) return true
  const long = [...said].filter((word) => word.length >= 4)
  return [...contentWords104(title)].some(
    (word) => word.length >= 4 && long.some((one) => one.startsWith(word) || word.startsWith(one)),
  )
}

/** Ten kilometres may be progress of a goal too: then a model finds out which one. */
function mayBeOfGoal(text: string, { entries }: LogOrder): boolean {
  if (namesOne(text)) return true
  const words = entries.flatMap(({ metric = '' }) => measureOf(metric)?.words ?? [])
  const open = state.goals104.list.filter(({ status }) => status === 'active')
  return open.some(({ title }) => words.some((word) => word.test(title)))
}

const longestOrder = 300

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

const noteLead =
  /^\s*(?:please\s+|bitte\s+|por favor,?\s+)?(?:(?:make|take|add) a note|note to self|note down|jot down|note|notiz|notiere|toma nota|nota|anota|apunta|prends note|mémo|memo|笔记|记下|记一下|メモ)\s*(?:that\s+|of\s+|dass\s+|que\s+|de\s+que\s+|(?:this\s*)?[:：]\s*)(\S[\s\S]{1,9999})$/i
/** "Note that …" is said to whoever answers, as often as it is a note, and so is "Note: five are coming, what shall I cook?" */
const saidToModel = /^\s*note\s+(?:that|of)\s|^\s*note[\s\S]*,[^,]*[?？]\s*$/i

const lists: readonly [intent: Wish['intent'], field: string, names: string][] = [
  ['goal_action', 'goal104', 'goals|ziele|objetivos|metas|objectifs|obiettivi|目标|目標'],
  ['tracked_action', 'tracked104', 'tasks|to-?dos|aufgaben|tareas|tâches|任务|タスク'],
  ['note_action', 'note105', 'notes|notizen|notas|note|笔记|メモ'],
  ['idea_action', 'idea105', 'ideas|ideen|idées|idee|想法|アイデア'],
  ['log_action', 'life98', 'log|life log|log entries|einträge|registro|journal|记录'],
  ['meeting_action', 'meeting105', 'meetings|besprechungen|reuniones|réunions|会议|会議'],
]
const myOwn = (names: string) =>
  new RegExp(
    `^\\s*(?:(?:please\\s+)?(?:show|list|read|what are|zeig(?:e)?|muestra|muéstrame|lista|montre(?:-moi)?|liste|显示|看看)?\\s*(?:me\\s+|mir\\s+)?(?:all\\s+|alle\\s+|todas?\\s+|toutes?\\s+)?(?:of\\s+)?(?:my|meine|mis|mes|i miei|le mie|我的|私の)\\s*)(?:${names})\\s*[.!?？。]*\\s*$`,
    'i',
  )
const asksForList = lists.map(([intent, field, names]) => ({ intent, field, pattern: myOwn(names) }))

const deletesLast =
  /^\s*(?:please\s+)?(?:delete|remove|undo)\s+(?:my|the)\s+(?:last|latest)\s+(?:log|log entry|entry)[\s.!]*$|^\s*lösche?\s+(?:bitte\s+)?(?:den|meinen)\s+letzten\s+eintrag[\s.!]*$|^\s*(?:borra|elimina)\s+(?:la|mi)\s+última\s+entrada[\s.!]*$|^\s*删除(?:我的)?(?:上|最后)一条记录[。\s]*$/i
const asksForLogged =
  /^\s*(?:what did i log|what have i logged|was habe ich (?:\S+ ){0,3}(?:eingetragen|geloggt)|qué he (?:anotado|registrado))(?:\s+\S+){0,3}\s*\??\s*$/i

/** Where the words leave no doubt no model has to read them: it's done at once, also without a connection. */
export function recordTurn(text: string): Wish | null {
  const list = asksForList.find(({ pattern }) => pattern.test(text))
  if (list) return { intent: list.intent, [list.field]: { action: 'list' } }
  const removal = removalTurn(text)
  if (removal) return removal
  const ownList = studyTurn(text) ?? (text.length <= longestOrder ? listTurn(text) : null)
  if (ownList) return ownList
  if (deletesLast.test(text) && lifeLog98List().length > 0)
    return { intent: 'log_action', life98: { action: 'delete' } }
  if (asksForLogged.test(text)) return { intent: 'log_action', life98: { action: 'list' } }
  if (!removes.test(text) && logQuestion(text)) return { intent: 'log_action', life98: { action: 'sum' } }
  const order = logOrder(text)
  if (order?.isOrdered && !mayBeOfGoal(text, order)) return { intent: 'log_action', life98: { action: 'log' } }
  const note = saidToModel.test(text) ? undefined : noteLead.exec(text)?.[1]?.trim()
  if (!note) return keepTurn(text)
  return pointsBack(note) ? null : { intent: 'note_action', note105: { action: 'create', text: note } }
}

/** A number is kept also when no model could say to which goal it belongs. */
export function logWithoutModel(text: string): Wish | null {
  return logOrder(text)?.isOrdered ? { intent: 'log_action', life98: { action: 'log' } } : null
}
