export const median = (values: number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN

export function printFigure(name: string, value: number, unit: string, budget?: number) {
  const figure = value.toLocaleString('en', { maximumFractionDigits: Math.abs(value) < 10 ? 2 : 0 })
  const against = budget === undefined ? '' : `  (budget ${budget}${value > budget ? ', OVER' : ''})`
  console.log(`  ${name.padEnd(56)}${figure.padStart(9)} ${unit}${against}`)
}
