import { lvSetStatus102 } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { lvLine5 } from '#browser/task/narration'
import { lvRt5 } from '#browser/task/runs'

const isFrozen = "The live picture has frozen — what you see isn't updating, though the browser may still be working."
const repeats = 4

/** Hears of each single picture. A page that stands still is told of only when a task has done something there since. */
export function watchForFreeze(): (image: string) => void {
  let seen = ''
  let same = 0
  let before = 0
  let isTold = false
  return (image) => {
    const task = lv102.taskMsg
    const deeds = (task && lvRt5.get(task)?.performed.length) ?? 0
    const mark = `${image.length} ${image.slice(0, 48)} ${image.slice(-48)}`
    if (mark !== seen) {
      if (isTold) lvSetStatus102('The live picture is moving again.')
      ;[seen, same, before, isTold] = [mark, 0, deeds, false]
      return
    }
    same += 1
    if (isTold || same < repeats || deeds === before) return
    isTold = true
    lvSetStatus102(isFrozen)
    if (task) lvLine5(task, isFrozen)
  }
}
