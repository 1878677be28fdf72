import { changeWishes } from '#memory/change-wishes'
import { forget, recall, remember } from '#memory/fact-wishes'
import { feed } from '#memory/feed-wishes'
import { goal, idea } from '#memory/goal-wishes'
import { list } from '#memory/list-wishes'
import { log } from '#memory/log-wishes'
import { meeting } from '#memory/meeting-wishes'
import { note } from '#memory/note-wishes'
import { records } from '#memory/record-wishes'
import { finish, track } from '#memory/task-wishes'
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
