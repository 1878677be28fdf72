import type { Page } from 'playwright-core'
import { closed } from './refusal'

export interface Layer {
  page: Page
  /** Of a question: where the page stands that it covers. */
  address?: string
  /** Of a question: takes it away without an answer. */
  dismiss?(): void
}

/** The pages of one tab. A new window lies on the page that has opened it, and a question of the browser on the page that has caused it. */
export interface Pile {
  layers: readonly Layer[]
  top(): Layer
  isFull(): boolean
  /** On top of all, or right over that page. */
  put(layer: Layer, over?: Page): void
  take(page: Page): void
  /** Questions are taken back when their page is left. */
  withoutQuestions(): Page
  /** What lies on that page is closed. */
  uncover(page: Page, close: (page: Page) => unknown): Page
  /** All that were there. */
  clear(): Layer[]
}

const mostLayers = 6

export function openPile(show: (page: Page) => void, onTake: (page: Page) => void, whenEmpty: () => void): Pile {
  const layers: Layer[] = []
  const top = () => {
    const layer = layers.at(-1)
    if (!layer) throw closed()
    return layer
  }
  const take = (page: Page) => {
    const place = layers.findIndex((layer) => layer.page === page)
    if (place < 0) return
    onTake(page)
    layers.splice(place, 1)
    if (layers.length > 0) show(top().page)
    else whenEmpty()
  }
  return {
    layers,
    top,
    isFull: () => layers.length >= mostLayers,
    put(layer, over) {
      const below = over ? layers.findIndex(({ page }) => page === over) : layers.length - 1
      layers.splice(below + 1, 0, layer)
      show(top().page)
    },
    take,
    withoutQuestions() {
      while (top().dismiss) {
        const { page, dismiss } = top()
        dismiss!()
        take(page)
      }
      return top().page
    },
    uncover(own, close) {
      for (const above of layers.slice(layers.findIndex(({ page }) => page === own) + 1)) {
        void close(above.page)
        take(above.page)
      }
      return own
    },
    clear: () => layers.splice(0),
  }
}
