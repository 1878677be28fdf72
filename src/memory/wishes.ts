import { changeWishes } from '#memory/change-wishes'
import { forget, recall, remember } from '#memory/facts/fact-wishes'
import { feed } from '#memory/feed/feed-wishes'
import { goal, idea } from '#memory/goals/goal-wishes'
import { list } from '#memory/lists/list-wishes'
import { finish, track } from '#memory/lists/task-wishes'
import { log } from '#memory/log/log-wishes'
import { meeting } from '#memory/notes/meeting-wishes'
import { note } from '#memory/notes/note-wishes'
import { records } from '#memory/record-wishes'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  ...changeWishes,
  list,
  note,
  meeting,
  log,
  remember,
  forget,
  recall,
  goal,
  finish,
  idea,
  track,
  records,
  feed,
]
