import { said } from '#wishes/said'
import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'open',
    told: { site: 'site' },
    isCommon: true,
    signs: ['open site', 'site'],
    sure: ['open site'],
    isMeant: ({ site = '' }, message) => said(site).marks.has('site') || said(message).marks.has('open'),
    reads: () => true,
    order: ({ site }) => ({ intent: 'browser_lifecycle', lifecycle: { action: 'open', url: site } }),
  },
]
