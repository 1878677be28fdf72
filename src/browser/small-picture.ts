import { fitInto, loadPicture, redraw } from '#photos/pictures'

const side = 480

/** A copy of a page's picture that is small enough to be kept with a chat. Empty when there is none. */
export async function smallPicture(image: string): Promise<string> {
  const whole = image ? await loadPicture(image) : null
  return whole ? redraw(whole, fitInto(whole, side), 'image/jpeg', 0.7) : ''
}
