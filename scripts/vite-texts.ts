/*
 * Cuts a dictionary down to the texts chosen for the start: it parses the module only to learn
 * where entries begin and end, then joins slices of the source.
 */
import { type ESTree, type Plugin, parseSync } from 'vite'
import { startTexts } from '../interface/src/i18n/start-texts.ts'

const chosen: Record<string, true | readonly string[]> = startTexts

/**
 * Spreads and quoted keys are left out, as their key is no identifier.
 */
const entriesOf = (value: ESTree.Expression) =>
  value.type !== 'ObjectExpression'
    ? []
    : value.properties.flatMap(each =>
        each.type === 'Property' && each.key.type === 'Identifier'
          ? [{ name: each.key.name, value: each.value, start: each.start, end: each.end }]
          : [],
      )

/** `ru.ts?start` holds those texts of `ru.ts` that the first picture needs. */
export const startOfDictionaries = (): Plugin => ({
  name: 'velmo-start-texts',
  enforce: 'pre',
  transform(code, id) {
    if (!id.endsWith('.ts?start')) return
    const exported = parseSync(id.replace('?start', ''), code).program.body.find(
      each => each.type === 'ExportNamedDeclaration',
    )
    if (exported?.declaration?.type !== 'VariableDeclaration') throw new Error(`${id} exports no dictionary`)
    const written = ({ start, end }: { start: number; end: number }) => code.slice(start, end)
    const sections = entriesOf(exported.declaration.declarations[0]!.init!).flatMap(section => {
      // `true` keeps a section whole, a list keeps the entries it names, and a section that isn't
      // chosen goes.
      const keys = chosen[section.name]
      if (!keys) return []
      if (keys === true) return written(section)
      const texts = entriesOf(section.value).filter(({ name }) => keys.includes(name))
      return `${section.name}: { ${texts.map(written).join(', ')} }`
    })
    // What stands before the export stays, what follows it is dropped.
    return { code: `${code.slice(0, exported.start)}export default { ${sections.join(',\n')} }`, map: null }
  },
})
