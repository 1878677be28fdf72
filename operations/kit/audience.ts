import { safely } from '#rules/text'

export interface Audience<News> {
  /** The answer takes the listener off again. */
  add: (listener: (news: News) => unknown) => () => void
  tell: (news: News) => void
  clear: () => void
}

/** Those who want to know. What one of them throws keeps nothing from the others. */
export function audience<News>(): Audience<News> {
  let listeners: readonly ((news: News) => unknown)[] = []
  return {
    add: (listener) => {
      listeners = [...listeners, listener]
      return () => {
        listeners = listeners.filter((one) => one !== listener)
      }
    },
    tell: (news) => {
      for (const listener of listeners) safely(() => listener(news), undefined)
    },
    clear: () => {
      listeners = []
    },
  }
}
