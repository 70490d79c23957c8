// What may follow a noun; a name that only begins like one has something else there.
const HE = '(?:а|у|ом|е|[ыи]|ов|ам|ами|ах)?'
const SHE = '(?:а|[ыи]|е|у|ой|ою|ам|ами|ах)?'

/** Objectionable words as patterns from first letter to last, letters that double up written once. No other file has such words. */
export const STEMS: readonly string[] = [
  'ху(?:[йя].*|[её]в.*|[её]м?|и|ю)',
  'пизд.*',
  'еба[нтш].*',
  'ебл[аои].*',
  'ебу[нчт].*',
  'ебн.*',
  // In Tajik "to find" begins so, with endings of its own.
  'ёб(?!(?:(?:[ае][мд]|анд)(?:а.*)?|ӣ)$).*',
  'ъеб.*',
  'у[её]б.*',
  'долбо[её]б.*',
  'бля(?:[дт].*)?',
  `муда(?:к${HE}|ч.*)`,
  'муди[лш].*',
  `г[ао]ндон${HE}`,
  `залуп${SHE}`,
  `шлюх${SHE}`,
  `пид[ао]р(?:${HE}|[ао]с.*)`,
  `педик${HE}`,
  'ублюд(?:ок|к.*|оч.*)',
  'дроч[иу].*',
  'сук(?:а|и|ой|ам|ами|ах)',
  'мразь.*',
  'fuck.*',
  'shit(?:s|y|ed|ing|ter|head|heads|hole|holes)?',
  'bitch(?:es|y|ing)?',
  'cunts?',
  'asholes?',
  'dickheads?',
  'whores?',
  'niga[hsz]?',
  'қотақ.*',
  'котак.*',
]

/** The same, with the doubled letters that alone tell them from harmless words. */
export const DOUBLED: readonly string[] = ['f+a+gg+o+t+s*']

/** Words that look like one of these once their letters are read as Cyrillic, doubled ones written once. */
export const HARMLESS: readonly string[] = ['суукка', 'kottaki.*', 'kotaku']
