/*
 * Turns a plain order to delete a goal, task, note or idea into a wish, without asking a model.
 * The order's verb is cut off, the rest tells the kind, and the words still left pick the record.
 * Nothing is deleted here: the wish only carries the action and the id.
 */
import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import { liveNotes } from '#memory/notes'
import type { Understanding } from '#wishes/intents'

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

const order =
  /^(?:(?:please|can you|could you|bitte|kannst du|por favor|请|請)[\s,]*)*(?:(?:delete|remove|forget|erase|scrap|drop|throw away|lösche?|entferne?|vergiss|streiche?|borra|elimina|quita|olvida|supprime|efface|oublie)\s+|删除|刪除|删掉|忘掉|忘记)(.{2,200}?)(?:\s+(?:please|bitte|löschen))?[\s.!。]*$/i

interface Kind {
  /**
   * Must stay without the `g` flag, or `test` would remember its last position and could miss the
   * next message.
   */
  name: RegExp
  records(): readonly { id: string; title: string }[]
  wish(id: string): Wish
}

const kinds: readonly Kind[] = [
  {
    name: /(?<!\p{L})(?:goal|ziel|objetivo|meta|objectif)(?!\p{L})|目标|目標/iu,
    records: () => state.goals104.list,
    wish: (goal) => ({ intent: 'goal_action', goal104: { action: 'delete', goal } }),
  },
  {
    name: /(?<!\p{L})(?:task|to-?do|aufgabe|tarea|tâche)(?!\p{L})|任务|任務|待办/iu,
    records: () => state.tracked104.list,
    wish: (item) => ({ intent: 'tracked_action', tracked104: { action: 'delete', item } }),
  },
  {
    name: /(?<!\p{L})(?:note|notiz|nota)(?!\p{L})|笔记|筆記/iu,
    records: () => liveNotes(state.notes74),
    // Notes go to the trash, where the other kinds are deleted.
    wish: (note) => ({ intent: 'note_action', note105: { action: 'trash', note } }),
  },
  {
    name: /(?<!\p{L})(?:idea|idee|idée)(?!\p{L})|想法|点子/iu,
    records: () => state.ideas105.list,
    wish: (idea) => ({ intent: 'idea_action', idea105: { action: 'delete', idea } }),
  },
]

const little =
  /(?<!\p{L})(?:the|my|that|this|about|of|on|with|to|for|called|named|die|der|den|das|dem|mein\p{L}*|über|mit|von|zu|zum|zur|namens|el|la|los|las|mi|mis|de|del|sobre|para|con|le|les|mon|ma|mes|du|des|sur)(?!\p{L})|我的|关于|關於|那个|的/giu

/** "The reminder to write the note" is no note. */
const ofReminder = /(?<!\p{L})(?:reminder|erinnerung|recordatorio|rappel)(?!\p{L})|提醒/iu

/** "Delete the note about the boiler": where one record alone can be meant, no model may miss it, or only say so. */
export function removalTurn(text: string): Wish | null {
  const said = order.exec(text.trim())?.[1]
  const kind = said && !ofReminder.test(said) && kinds.find(({ name }) => name.test(said))
  if (!kind) return null
  // “the note about the boiler” loses “note”, then “the” and “about”, and leaves “boiler” to
  // search by.
  const topic = said
    .replace(kind.name, ' ')
    .replace(little, ' ')
    .replace(/["“”„«»]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  const [found, ...others] = findRecords(kind.records(), topic)
  // Two matches are as good as none: a removal is never guessed.
  return found && others.length === 0 ? kind.wish(found.id) : null
}
