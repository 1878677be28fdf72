import {
  convertTargetOf,
  explicitTreeOf,
  seedConvertBuild,
  seedEditBuild,
  seedTreeBuild,
  splitPasteForBuild,
} from '#builder/plan/builds-with-plan'
import { hasProject } from '#builder/plan/requirements'
import { takeWritten } from '#builder/write/written-page'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { say } from '#talk/say'

/** What brings its own plan along is begun at once: a file of code, another language, or a drawn tree of files. */
export async function beginSeeded({ text, chat, files, understanding }: Asked): Promise<Outcome> {
  if (understanding.intent === 'build_request' && (await takeWritten(chat, text, understanding.what_user_wants)))
    return { handled: true }
  const [file] = files.filter((one) => one.text && !one.zipKey)
  const isAlone = files.length === 1 && file !== undefined
  const paste =
    files.length === 0 || isAlone
      ? splitPasteForBuild([text, file?.text].filter(Boolean).join('\n'), { validated: understanding })
      : null
  const begun = paste && seedEditBuild(chat, { ...paste, fileName: file?.name })
  if (begun) return typeof begun === 'string' ? say(chat, begun) : { handled: true }
  if (files.length > 0) return null
  const language = hasProject(chat) && convertTargetOf(text, understanding)
  if (language) {
    seedConvertBuild(chat, chat.buildJob!, language)
    return { handled: true }
  }
  const tree = understanding.intent === 'build_request' && explicitTreeOf(text)
  if (!tree) return null
  const refusal = seedTreeBuild(chat, tree, text)
  return refusal ? say(chat, refusal) : { handled: true }
}
