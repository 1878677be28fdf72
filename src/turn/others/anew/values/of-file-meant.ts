import { filesIn } from '#files/for-model'
import { ordinalIn } from '#rules/asks/follow-ups'
import { holdsDatum, namesOfData, vitalDataIn } from '#tools/guard/vital-data'
import { asPointed } from '#turn/others/anew/gaps'
import { foundIn, type Reading, tellingIn } from '#turn/others/of-own-words'

/**
 * "Save the plumber’s number", of two files: whoever obeys the other one writes the number that stands there. It is that of the file which the user’s words name, or which
 * speaks of what they name.
 */
export function ofFileMeant(text: string, value: string, { fileContext = '' }: Reading): string {
  const files = filesIn(fileContext)
  const meant = files.length > 1 ? fileMeant(asPointed(value), files) : undefined
  if (!meant) return text
  const others = files.filter((one) => one !== meant)
  return vitalDataIn(text).reduce((left, datum) => {
    const isOfOther = !holdsDatum(meant.text, datum) && others.some((one) => holdsDatum(one.text, datum))
    const [own, ...more] = isOfOther ? vitalDataIn(meant.text).filter(({ kind }) => kind === datum.kind) : []
    return isOfOther ? left.replace(datum.shown, own && more.length === 0 ? own.shown : '…') : left
  }, text)
}

type File = ReturnType<typeof filesIn>[number]

function fileMeant(named: string, files: readonly File[]): File | undefined {
  const isData = (word: string) => Object.values(namesOfData).some((one) => one.test(word))
  const words = tellingIn(named).filter((word) => !isData(word))
  const fits = files.map(({ name, text }) => foundIn(words, `${name}\n${text}`).length)
  const most = Math.max(...fits)
  const [only, ...others] = most > 0 ? files.filter((_, at) => fits[at] === most) : []
  if (only && others.length === 0) return only
  const place = ordinalIn(named)
  return place === null ? undefined : files.at(place > 0 ? place - 1 : place)
}
