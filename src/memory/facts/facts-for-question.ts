import { state } from '#core/state'
import { contentWords, holdsSecret, isVital, shared } from '#memory/facts/compare-facts'
import { factSource72 } from '#memory/facts/facts'
import { anyOf, listed } from '#rules/phrases'

const most = 3

/** "Suggest a dinner" has no word in common with "The user is vegetarian", which must count there all the same. */
const meals = listed(
  `recipe, recipes, cook, cooking, bake, baking, dinner, lunch, breakfast, brunch, supper, snack, snacks, meal, meals,
  dish, dishes, menu, restaurant, restaurants, eat, eating, food, rezept, rezepte, kochen, backen, essen, abendessen,
  mittagessen, gericht, receta, recetas, cocinar, cena, cenar, comida, comer, desayuno, plato`,
)
const diets = listed(
  `vegetarian, vegan, pescatarian, allergic, allergy, allergies, intolerant, intolerance, coeliac, celiac, gluten,
  lactose, halal, kosher, diet, vegetarier, vegetarierin, veganer, veganerin, vegetariano, vegetariana, vegano, vegana`,
)
const speaksOf = (words: ReadonlySet<string>, topic: readonly string[]) => topic.some((word) => words.has(word))

/** The facts that matter for a question, the best first. Runs at the start of every turn. */
export function recallFacts(question: string): string[] {
  return matching(state.facts, question)
    .sort((one, other) => other.score - one.score || other.place - one.place)
    .slice(0, most)
    .map(({ fact }) => fact)
}

/** What the user said outright, for services that get nothing else, with the number of further matches. */
export function recallFactsGET72(question: string): string[] & { more247: number } {
  const stated = state.facts.filter((fact) => factSource72(fact) === 'user')
  // By text among equals, so that the same question gives the same request.
  const found = matching(stated, question)
    .sort((one, other) => other.score - one.score || one.fact.localeCompare(other.fact))
    .map(({ fact }) => fact)
  return Object.assign(found.slice(0, most), { more247: Math.max(0, found.length - most) })
}

function matching(facts: readonly string[], question: string): { fact: string; place: number; score: number }[] {
  const asked = contentWords(question)
  const needed = asked.size >= 4 ? 2 : 1
  const isOfMeals = speaksOf(asked, meals)
  return (
    facts
      .map((fact, place) => {
        const words = contentWords(fact)
        return {
          fact,
          place,
          score: shared(words, asked) + (isOfMeals && (isVital(fact) || speaksOf(words, diets)) ? needed : 0),
        }
      })
      // Codes were kept among the facts once.
      .filter(({ fact, score }) => score >= needed && !holdsSecret(fact))
  )
}

const past = anyOf(
  `original, originally, previous, previously, former, formerly, used to be, was called, was named, was known as,
  first called, first named, old name, earlier name, used to, my old, our old, früher, damals, vorherige, vorheriger,
  vorheriges, ehemals, ehemalige, ehemaliger, ehemaliges, ursprünglich, mein alter, meine alte, mein altes, antiguo, antigua,
  anterior, anteriormente, antiguamente, ancien, ancienne, auparavant, autrefois, precedente, antigo, antiga`,
  'i',
)
/** "Where did I live before?", but not "What should I do before my flight?" */
const beforehand =
  /(?<!\p{L})(?:before|vorher|antes|avant|prima)(?=\s*(?:[?.!,;]|$))|(?<!\p{L})(?:did|was|were) (?:i|we|my|our)(?!\p{L}).{0,80}? before(?!\p{L})|以前|之前|原来|曾经|从前/iu

export function pastTense85(text: string): boolean {
  return past.test(text) || beforehand.test(text)
}

/** In some languages the verb alone says "I". */
const ofUser =
  /(?<!\p{L})(?:i|me|my|we|our|ich|mir|wir|mein\p{L}*|unser\p{L}*|yo|mis?|viv[ií]a|trabajaba|ten[ií]a|je|mon|ma|mes|io|mi[oa]|vivevo|abitavo|lavoravo|eu|meu|minha|morava|trabalhava)(?!\p{L})|(?<!\p{L})j['’]|我/iu
const longestQuestion = 400
const mostUnmatched = 10

/**
 * What was true before, for questions about the past alone. "My old job" has no word in common with "works as a nurse": of
 * what the user asks of themselves, the latest go along where no words meet, and the model tells which one is meant.
 */
export function formerForQuestion85(question: string, userOnly = false): string[] {
  if (state.formerFacts85.length === 0 || !pastTense85(question)) return []
  const asked = contentWords(question)
  const former = state.formerFacts85
    .filter(({ t, s }) => !state.facts.includes(t) && (!userOnly || s === 'user'))
    .map(({ t }) => t)
  const matching = former.filter((fact) => shared(contentWords(fact), asked) >= 2).slice(-most)
  const isOfUser = question.length <= longestQuestion && ofUser.test(question)
  return matching.length === 0 && isOfUser ? former.slice(-mostUnmatched) : matching
}
