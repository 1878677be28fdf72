/**
 * "Κράτηση" as "kratisi", "Оплатить" as "oplatit", "Ольга" as "olga": addresses are spelled in Latin letters, and names in those of
 * whoever writes. Of small letters without accents.
 */
export const inLatin = (text: string): string =>
  text.replace(/[\p{Script=Greek}\p{Script=Cyrillic}]/gu, (sign) => latin.get(sign) ?? '')

const latin = new Map(
  `α a β v γ g δ d ε e ζ z η i θ th ι i κ k λ l μ m ν n ξ x ο o π p ρ r σ s ς s τ t υ y φ f χ ch ψ ps ω o
  а a б b в v г g д d е e ж zh з z и i і i к k л l м m н n о o п p р r с s т t у u ф f х h ц ts ч ch ш sh щ sh ы y э e ю yu я ya є e`
    .match(/\S+ \S+/g)!
    .map((pair) => pair.split(' ') as [string, string]),
)
