/** Colours, titles, pictures and moves of a terminal, whole, and one that has only begun. */
const whole = /\x1b(?:\[[0-?]*[ -/]*[@-~]|[\]PX^_][^\x07\x1b]*(?:\x07|\x1b\\)|[()*+][\w]|[0-Z\\^_=>`-~])/g
const begun = /\x1b(?:\[[0-?]*[ -/]*|[\]PX^_][^\x07\x1b]{0,1000}\x1b?|[()*+])?$/
/**
 * A line may still be written over, so "\r" and "\b" stay. Of the others some are orders by themselves to the terminal into which somebody copies this.
 */
const unseen = /[\x00-\x07\x0b\x0c\x0e-\x1f\x7f-\x9f]/g

/** Text as it can be read, from what programs write for a terminal. It comes in pieces that may end anywhere. */
export function plainWriter(): (piece: string) => string {
  let held = ''
  return (piece) => {
    const text = held + piece
    const end = text.search(begun)
    held = end < 0 ? '' : text.slice(end)
    return (end < 0 ? text : text.slice(0, end)).replace(whole, '').replace(unseen, '')
  }
}
