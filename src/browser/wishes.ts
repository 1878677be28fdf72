import type { Wish } from '#wishes/wish'

export const wishes: Wish[] = [
  {
    name: 'open',
    told: { site: 'site' },
    isCommon: true,
    signs: ['open site', 'site'],
    sure: ['open site'],
    order: ({ site }) => ({ intent: 'browser_lifecycle', lifecycle: { action: 'open', url: site } }),
  },
]
