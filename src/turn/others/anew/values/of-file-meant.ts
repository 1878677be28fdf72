import { filesIn } from '#files/for-model'
import { ordinalIn } from '#rules/asks/follow-ups'
import { holdsDatum, namesOfData, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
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

/**
 * "Save her number", of a card or a recording that has two: which one a model takes, its writer may have told it. So the other ones stand beside it before it is kept.
 */
export function alsoThere(text: string, { fileContext = '' }: Reading): string[] {
  const data = vitalDataIn(text)
  const isHere = ({ plain }: VitalDatum) => data.some((one) => one.plain === plain)
  const others = data.flatMap((datum) => {
    const file = filesIn(fileContext).find((one) => holdsDatum(one.text, datum))
    return vitalDataIn(file?.text ?? '').filter((one) => one.kind === datum.kind && !isHere(one))
  })
  return [...new Set(others.map(({ shown }) => shown))].slice(0, mostOthers)
}
const mostOthers = 3
