import { browserChoiceIn } from '#rules/asks/own-chrome-asks'
import { type Mark, said } from '#wishes/said'
import type { Wish } from '#wishes/wish'

/** What says no more than that the site is to be opened. */
const opens: readonly Mark[] = ['site', 'open', 'browser', 'little', 'please', 'and', 'end', 'when']
const isWork = (clause: string) => said(clause).pieces.some(({ marks }) => !opens.some((mark) => marks.has(mark)))

export const wishes: Wish[] = [
  {
    name: 'open',
    told: { site: 'site to open, also to do something there' },
    isCommon: true,
    signs: ['open site', 'site', 'browser'],
    sure: ['open site'],
    isMeant: ({ site = '' }, message) =>
      said(site).marks.has('site') || said(message).marks.has('open') || said(message).marks.has('browser'),
    reads: () => true,
    order: ({ site }, clause) => ({
      intent: 'browser_lifecycle',
      lifecycle: { action: 'open', url: site, ...(isWork(clause) && { instruction: clause }) },
      browser: { choice: browserChoiceIn(clause)?.choice },
    }),
  },
]
