/** Tests with what follows from them. The order counts: the first that fits decides. */
export type Cases<Subject, Result> = readonly (readonly [fits: (subject: Subject) => boolean, result: Result])[]

export function firstMatch<Subject, Result>(cases: Cases<Subject, Result>, subject: Subject): Result | undefined {
  return cases.find(([fits]) => fits(subject))?.[1]
}
