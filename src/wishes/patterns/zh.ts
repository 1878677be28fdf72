import type { Patterns } from '#wishes/patterns'

export const zh = {
  signs: /位|个字符|字符/u,
  andReadIt: /[，,]?(?:并|然后|再)?(?:大声)?[读念](?:出来|给我听)/u,
  spokenReminder: /语音提醒/u,
} satisfies Patterns
