// Sorts works into the groups of the price screen. The group is only shown, never stored.

const GROUPS: [title: string, keywords: string[]][] = [
  ['Полотно', ['полотн', 'пвх', 'ткан', 'ceiling', 'canvas']],
  ['Профиль и крепление', ['профил', 'багет', 'креп', 'гарпун', 'вставк', 'profile']],
  ['Свет', ['свет', 'люстр', 'ламп', 'подсвет', 'спот', 'light']],
  [
    'Работы',
    [
      'монтаж',
      'демонтаж',
      'работ',
      'обход',
      'угол',
      'углы',
      'выезд',
      'достав',
      'установ',
      'отверст',
      'пайк',
      'раскрой',
    ],
  ],
  ['Прочее', []],
]

export const priceGroupTitles = GROUPS.map(([title]) => title)

/** The first group with a keyword in the work's id or name. */
export function priceGroup({ id, label }: { id: string; label: string }): string {
  const text = `${id} ${label}`.toLocaleLowerCase('ru')
  const found = GROUPS.find(([, keywords]) => keywords.some((keyword) => text.includes(keyword)))
  return found?.[0] ?? 'Прочее'
}
