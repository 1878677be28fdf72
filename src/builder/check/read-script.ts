/*
 * Parses source text into Babel's top-level statements, with the syntax plugins chosen by the
 * ending of the path.
 */
import { type ParserOptions, type ParserPlugin, parse } from '@babel/parser'

/**
 * A path with none of these endings, such as the default empty one, gets no plugins and is read as
 * plain JavaScript, so TypeScript syntax would throw there.
 */
const plugins: readonly (readonly [RegExp, ParserPlugin[]])[] = [
  [/\.tsx$/i, ['typescript', 'jsx', 'decorators-legacy']],
  [/\.[cm]?ts$/i, ['typescript', 'decorators-legacy']],
  [/\.jsx$/i, ['jsx']],
]

export type Statement = ReturnType<typeof parse>['program']['body'][number]

/** The statements of a script, of which nothing is run. Throws where it can't be read. */
export function readScript(
  source: string,
  path: string = '',
  { startLine = 1, sourceType = 'module' }: Pick<ParserOptions, 'startLine' | 'sourceType'> = {},
): Statement[] {
  const { program } = parse(source, {
    startLine,
    sourceType,
    allowReturnOutsideFunction: true,
    allowNewTargetOutsideFunction: true,
    allowUndeclaredExports: true,
    plugins: plugins.find(([ending]) => ending.test(path))?.[1] ?? [],
  })
  return program.body
}
