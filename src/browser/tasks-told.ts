import { tasksAtWork } from '#browser/task/latest'
import { taskLine } from '#browser/task/line-words'
import { lvTasksLoad78, type TaskEntry } from '#browser/task-list'
import { messageKey, vexoChatOfMsg70 } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { momentOf } from '#core/when'
import { tongueOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'

/** What the chat is told of all tasks in the browser, wherever they were begun. */
const english = {
  now: 'In the browser now:',
  before: 'Before that:',
  none: 'Nothing is under way in the browser, and nothing was before.',
  there: (chat: string) => `in the chat “${chat}”`,
  waiting: 'These tasks wait for you, each with a page of its own. Go on with one, or say “stop” in its chat:',
}

const others: Readonly<Record<string, typeof english>> = {
  de: {
    now: 'Gerade im Browser:',
    before: 'Davor:',
    none: 'Im Browser läuft gerade nichts, und davor war auch nichts.',
    there: (chat) => `im Chat „${chat}“`,
    waiting:
      'Diese Aufgaben warten auf dich, jede mit einer eigenen Seite. Mach bei einer weiter, oder sag dort „stopp“:',
  },
  es: {
    now: 'Ahora en el navegador:',
    before: 'Antes:',
    none: 'No hay nada en marcha en el navegador, ni lo hubo antes.',
    there: (chat) => `en el chat «${chat}»`,
    waiting: 'Estas tareas te esperan, cada una con su página. Sigue con una o di «para» en su chat:',
  },
  fr: {
    now: 'En ce moment dans le navigateur :',
    before: 'Avant cela :',
    none: 'Rien n’est en cours dans le navigateur, et rien ne l’était avant.',
    there: (chat) => `dans la conversation « ${chat} »`,
    waiting:
      'Ces tâches t’attendent, chacune avec sa page. Continue l’une d’elles, ou dis « stop » dans sa conversation :',
  },
  it: {
    now: 'Adesso nel browser:',
    before: 'Prima:',
    none: 'Nel browser non c’è niente in corso, e non c’era niente prima.',
    there: (chat) => `nella chat «${chat}»`,
    waiting: 'Questi compiti ti aspettano, ognuno con la sua pagina. Continua con uno, o di’ «ferma» nella sua chat:',
  },
  pt: {
    now: 'Agora no navegador:',
    before: 'Antes disso:',
    none: 'Não há nada em andamento no navegador, nem houve antes.',
    there: (chat) => `na conversa “${chat}”`,
    waiting:
      'Estas tarefas esperam por você, cada uma com a sua página. Continue uma, ou diga “pare” na conversa dela:',
  },
  zh: {
    now: '浏览器中正在进行：',
    before: '之前：',
    none: '浏览器中没有正在进行的任务，之前也没有。',
    there: (chat) => `在对话“${chat}”中`,
    waiting: '这些任务在等你，每个都占着一个页面。请继续其中一个，或者在它的对话里说“停止”：',
  },
}

const most = { before: 5, waiting: 3 }

/** "Show me my browser tasks" */
export function tellTasks(chat: Chat, said: string): string {
  const words = others[tongueOf(said)] ?? english
  const running = tasksAtWork()
  const isOver = ({ id, status }: TaskEntry) => status !== 'working' && !running.some((one) => messageKey(one) === id)
  const before = lvTasksLoad78().filter(isOver).slice(0, most.before)
  const parts = [
    running.length > 0 && [words.now, ...running.map((message) => rowOf(message, said, chat))],
    before.length > 0 && [running.length > 0 ? words.before : '', ...before.map((entry) => pastRow(entry, said))],
  ]
  const told = parts.flatMap((part) => (part ? part.filter(Boolean).join('\n') : []))
  return told.join('\n\n') || words.none
}

/** Where no more pages can be opened: those that the user can do something about. Empty without any. */
export function tellWaiting(chat: Chat, said: string): string {
  const waiting = tasksAtWork().filter(({ lvTask }) => lvTask?.status === 'needs-you')
  if (waiting.length === 0) return ''
  const rows = waiting.slice(0, most.waiting).map((message) => rowOf(message, said, chat))
  return [(others[tongueOf(said)] ?? english).waiting, ...rows].join('\n')
}

function rowOf(message: Message, said: string, chat: Chat): string {
  const { displayTitle107: title = '', status } = message.lvTask!
  const itsChat = state.chats[vexoChatOfMsg70(message) ?? '']
  const isHere = !itsChat || itsChat === chat
  const where = isHere ? '' : (others[tongueOf(said)] ?? english).there(literal(itsChat.title))
  return row(title, say(said, status === 'needs-you' ? 'Waiting for you' : 'Working…'), where)
}

const ends: Partial<Record<NonNullable<TaskEntry['status']>, string>> = {
  done: 'Completed',
  partly: 'Partly done',
  failed: 'Couldn’t finish',
  interrupted: 'Stopped.',
}

function pastRow({ displayTitle107, title = '', status, finishedAt }: TaskEntry, said: string): string {
  const end = say(said, (status && ends[status]) || '').replace(/[.。]$/, '')
  return row(displayTitle107 || title, end, finishedAt ? momentOf(finishedAt, said) : '')
}

/** Nobody has to press an address here. */
const row = (title: string, state: string, more: string) =>
  `- ${literal(title.replace(/https?:\/\//g, ''))}: ${[`**${state}**`, more].filter(Boolean).join(', ')}`
const say = (said: string, english: string) => taskLine({ instruction: said }, english)
