import { said } from '#wishes/said'

const own = 'my|our|meine?[nmrs]?|unsere?[nmrs]?|mi|nuestr[oa]|mon|ma|notre|mi[oa]|nostr[oa]|meu|minha|noss[oa]'
const kin = `son|daughter|brother|sister|husband|wife|partner|boyfriend|girlfriend|nephew|niece|cousin|grandson|granddaughter|cat|dog|neighbour|neighbor|boss|
  sohn|tochter|bruder|schwester|mann|frau|freund(?:in)?|neffen?|nichte|enkel(?:in)?|kater|katze|hund|nachbar(?:in)?|chefin?|
  hij[oa]|herman[oa]|marido|mujer|novi[oa]|sobrin[oa]|prim[oa]|niet[oa]|gat[oa]|perr[oa]|vecin[oa]|jef[ea]|
  fils|fille|frère|sœur|soeur|mari|femme|copain|copine|neveu|nièce|petit-fils|petite-fille|chatte?|chien(?:ne)?|voisine?|
  figli[oa]|fratello|sorella|marito|moglie|nipote|gatt[oa]|cane|vicin[oa]|filh[oa]|irmão|irmã|esposa|net[oa]|cachorr[oa]|vizinh[oa]`
const named = new RegExp(`(?<!\\p{L})(?:${own})\\s(?:${kin.replace(/\s/g, '')}),?\\s(\\p{L}{2,})`, 'iu')

/** "Zoé", of "les devoirs de ma fille zoé": who somebody is, told in passing. Empty for "my son tomorrow". */
export function kinNamed(text: string): string {
  const [, name = ''] = named.exec(text) ?? []
  return name && said(name).pieces.every(({ marks }) => marks.size === 0) ? name : ''
}
