/*
 * Runs formulas through the evaluator and compares values and errors. The first tables work on
 * small fixed pages with the formula put into a cell of its own. The last group builds columns of
 * thousands of cells that read each other, to see that long chains, rings and choices end with the
 * right value.
 */
import { describe, expect, it, vi } from 'vitest'
import { parseAddr, type SheetPage } from './cells'
import { evaluator } from './evaluator'

const CELLS = {
  A1: '5',
  A2: 'x',
  A3: 'TRUE',
  A4: '12%',
  A5: '#REF!',
  A6: '1 234,5',
  A7: '=A8',
  B1: '=B2+1',
  B2: '=B1+1',
  B3: '=B1*2',
}

/**
 * Names are matched without regard to case and the first match wins, so MAIN!A1 reads the 5 of the
 * first page.
 */
const PAGES: SheetPage[] = [
  { name: 'Main', cells: CELLS },
  { name: 'My page', cells: { B2: 'there', A1: '1', A2: '2' } },
  { name: 'Парақ1', cells: { A1: '7' } },
  { name: 'MAIN', cells: { A1: 'second of its name' } },
]

/**
 * The formula goes into Z99, which is column 25 and row 98 counted from 0. Each call needs a new
 * evaluator, because one keeps the values it has computed.
 */
const compute = (formula: string) =>
  evaluator([{ name: 'Main', cells: { ...CELLS, Z99: formula } }, ...PAGES.slice(1)])(0, 25, 98)

describe('formulas', () => {
  // Powers go from left to right, so 2^3^2 is 8^2, and a leading minus binds before a power.
  // Unless both sides are numbers they are compared as texts, which puts 5 above "10". A bare
  // range gives its first cell.
  it.each([
    ['=1+2*3^2', 19],
    ['=2^3^2', 64],
    ['=-2^2', 4],
    ['=-A1%', -0.05],
    ['="a"&1+1', 'a2'],
    ['=1<2=TRUE', true],
    ['=5>"10"', true],
    ['="Б"="б"', true],
    ['=10-4-3', 3],
    ['=1.5e1+.5', 15.5],
    ['="say ""hi"""', 'say "hi"'],
    ['="unclosed', 'unclosed'],
    ['=( 1 + 2 ) * 2', 6],
    ['=A4*100', 12],
    ['=a6+$A$1', 1239.5],
    ['=A9', ''],
    ['=A9+0', 0],
    ['=A9=0', false],
    ['=A7&"."', '.'],
    ['=A1:A3+1', 6],
    ["='My page'!B2", 'there'],
    ["='MY PAGE'!b2&Парақ1!A1", 'there7'],
    ["=SUM('My page'!A2:A1)", 3],
    ['=MAIN!A1', 5],
    ['=ИСТИНА', true],
    ['=TRUE()&false()', 'TRUEFALSE'],
  ])('%s is %j', (formula, value) => expect(compute(formula)).toBe(value))

  // Texts are skipped within a range but are an error as a single argument, hence 5 for SUM(A1:A3)
  // and #VALUE! for SUM(A1,A2). A7 shows an empty text, so COUNTA leaves it out and COUNTIF with
  // "" counts it.
  it.each([
    ['=SUM(A1:A3)', 5],
    ['=SUM(A1,A2)', '#VALUE!'],
    ['=SUM()', 0],
    ['=PRODUCT(2,3,A1)', 30],
    ['=AVERAGE(A1:A4,1)', (5 + 0.12 + 1) / 3],
    ['=MEDIAN(4,1,3)', 3],
    ['=MEDIAN(4,1,3,10)', 3.5],
    ['=MIN(3,-1)+MAX(-3,-1)', -2],
    ['=MAX(A2:A3)', 0],
    ['=COUNT(A1:A6)', 3],
    ['=COUNTA(A1:A9)', 6],
    ['=IF(1>2,"yes")', false],
    ['=IF(1<2,"yes")', 'yes'],
    ['=IF(FALSE,1/0,1)', 1],
    ['=IF(TRUE,1/0,1)', '#DIV/0!'],
    ['=AND(A1>1,A3)', true],
    ['=AND(A1:A9)', '#VALUE!'],
    ['=OR(FALSE,A9,"true")', true],
    ['=NOT(A9)', true],
    ['=ROUND(2.5,0)&ROUND(-2.5)', '3-2'],
    ['=ROUND(1234,-2)', 1200],
    ['=ABS(-3)', 3],
    ['=CONCAT(A1:A3,1.5)', '5xTRUE1.5'],
    ['=СЦЕПИТЬ("a";"b")', 'ab'],
    ['=LEN("ёж")', 2],
    ['=UPPER("ёж")&LOWER("Ё")', 'ЁЖё'],
    ['=SUMIF(A1:A6,">1")', 1239.5],
    ['=SUMIF(A1:A3,"x",A4:A9)', 0],
    ['=SUMIF(A1:A3,"<>x",A4:A6)', 0.12 + 1234.5],
    ['=COUNTIF(A1:A9,"")', 3],
    ['=COUNTIF(A1:A9,"#ref!")', 1],
    ['=COUNTIF(A2,">5")', 1],
  ])('%s is %j', (formula, value) => expect(compute(formula)).toBe(value))

  // Results that are not finite numbers, such as 10^400, become #DIV/0!. A1:A100001 is one cell
  // over the largest range.
  it.each([
    ['=1/0', '#DIV/0!'],
    ['=AVERAGE(A2:A3)', '#DIV/0!'],
    ['=10^400', '#DIV/0!'],
    ['=MIN(10^400)', '#DIV/0!'],
    ['=(-8)^(1/3)', '#DIV/0!'],
    ['=Nope!A1', '#REF!'],
    ['=Main!x', '#REF!'],
    ['=A1:5', '#REF!'],
    ['=SUM(A1:A100001)', '#REF!'],
    ['=A5+1', '#REF!'],
    ['=SUM(A1:A5)', '#REF!'],
    ['=SUM(#REF!:B1)', '#NAME?'],
    ["='no end", '#NAME?'],
    ['=12.', '#NAME?'],
    ['=word', '#NAME?'],
    ['=FOO(1)', '#NAME?'],
    ['=toString(1)', '#NAME?'],
    ['=', '#VALUE!'],
    ['=(1', '#VALUE!'],
    ['=SUM(1,,2)', '#VALUE!'],
    ['=1 2', '#VALUE!'],
    ['=MEDIAN(A2:A3)', '#VALUE!'],
    ['=A2+1', '#VALUE!'],
    ['=NOT(A2)', '#VALUE!'],
    [`=${'('.repeat(100_000)}1`, '#NAME?'],
  ])('%.30s gives %s', (formula, error) => expect(compute(formula)).toBe(error))

  it('counts today as a day of the local calendar', () => {
    // Month 2 is March. Half an hour before midnight, the UTC date is already the next one in
    // zones behind UTC.
    vi.setSystemTime(new Date(2024, 2, 5, 23, 30))
    expect(compute('=TODAY()')).toBe(45356)
    vi.useRealTimers()
  })
})

describe('cells that wait for one another', () => {
  const column = (rows: number, formula: (row: number) => string) =>
    Object.fromEntries(Array.from({ length: rows }, (_, index) => [`A${index + 1}`, formula(index + 1)]))

  const sheet = (cells: Record<string, string>) => {
    // One evaluator serves every address asked for, so later questions meet the values kept from
    // earlier ones.
    const compute = evaluator([{ name: 'x', cells }])
    return (address: string) => {
      const { col, row } = parseAddr(address)!
      return compute(0, col, row)
    }
  }

  // Each formula adds 1 to the cell above, so the value equals the row number. The four minuses
  // cancel out and just use up depth sooner.
  it.each([
    ['sums', (row: number) => `=SUM(A${row - 1},1)`],
    ['choices', (row: number) => `=IF(A${row - 1}>0,A${row - 1}+1,A${row + 1})`],
    ['terms in brackets', (row: number) => `=-(-(-(-(1+A${row - 1}))))`],
  ])('computes the last of 20,000 %s first', (_, formula) => {
    // Asking for the last cell first goes far past the depth limit, so the work is broken off and
    // taken up again from the deepest waiting cell.
    const at = sheet(column(20_000, row => (row === 1 ? '1' : formula(row))))
    expect([at('A20000'), at('A19999'), at('A2')]).toEqual([20_000, 19_999, 2])
  })

  it('finds rings of any length, and who reads them', () => {
    // Row 5000 points back to A1 and closes the ring. B1 stands outside but takes over the error,
    // while COUNT passes over errors and gives 0.
    const at = sheet({ ...column(5000, row => `=A${(row % 5000) + 1}+1`), B1: '=A7*2', C1: '=COUNT(A1:A9)' })
    const values = ['A2500', 'A1', 'A5000', 'A4999', 'B1', 'C1'].map(at)
    expect(values).toEqual(['#CIRC!', '#CIRC!', '#CIRC!', '#CIRC!', '#CIRC!', 0])
  })

  it('sees no ring where a choice leads past it', () => {
    // Neighbours name each other in both directions, but the branch not chosen is never computed,
    // so the 3 in A5001 travels up to A1.
    const at = sheet({ ...column(5000, row => `=IF(TRUE,A${row + 1},A${row - 1})`), A5001: '3' })
    expect([at('A1'), at('A5000')]).toEqual([3, 3])
  })
})
