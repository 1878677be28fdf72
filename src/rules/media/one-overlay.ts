export type Overlay = 'browser' | 'image'
export type Surface = Overlay | 'none'

export interface DisplayState {
  readonly surface: Surface
  /** The caller closes what the answer names as closed. */
  open(surface: string): { opened: boolean; closed: Surface }
  close(): { closed: Surface }
}

/** One overlay at a time: the one that opens takes the place of the other. */
export function createDisplayState(): DisplayState {
  let surface: Surface = 'none'
  return {
    get surface() {
      return surface
    },
    open(wanted) {
      if ((wanted !== 'browser' && wanted !== 'image') || wanted === surface) return { opened: false, closed: 'none' }
      const closed = surface
      surface = wanted
      return { opened: true, closed }
    },
    close() {
      const closed = surface
      surface = 'none'
      return { closed }
    },
  }
}
