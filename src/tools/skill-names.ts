import { late } from '#core/late'
import type { Chat } from '#core/records'

/** Whether each can do its work now. A name that isn't here makes an ordinary message. */
const skills = {
  'run-script': () => true,
  'write-file': () => Boolean(late.mutateFile54),
  'render-doc': () => true,
  'fetch-page': () => true,
}

export type SkillName = keyof typeof skills

export function isSkill(name: string): name is SkillName {
  return Object.hasOwn(skills, name) && skills[name as SkillName]()
}

/** Binds the buttons under the question to what was asked there. */
export const skillKey = ({ name, at }: NonNullable<Chat['pendingSkill20']>): string => `skill:${name}:${at}`
