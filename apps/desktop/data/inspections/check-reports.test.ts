/*
 * Checks how check reports of differing shapes become one flat list of findings, and how that list
 * is searched and ranked. Raw reports go through the normalizer first; the filter is then tried on
 * findings built by hand, so its results don't depend on how reports are read.
 */
import { expect, test } from 'vitest'
import { type CheckFinding, filterCheckFindings, normalizeReport } from './check-reports.ts'

test('a report becomes one list, with the findings of its sheets behind its own', () => {
  const report = {
    violations: [
      {
        type: 'clearance',
        severity: 'warning',
        description: 'Too close',
        excluded: true,
        items: [{ description: 'Track', pos: { x: 1, y: 2 } }, { uuid: 'u', pos: { x: '1' } }, 'R1'],
      },
      'no object',
    ],
    unconnected: [{ rule: 'missing_connection' }, { severity: 'warning' }],
    unconnected_items: [{ type: 'unused' }],
    schematic_parity: [{ type: 'footprint' }],
    sheets: [{ violations: [{ type: 'pin' }], sheets: [{ violations: [{ type: 'label' }] }] }],
  }
  const findings = normalizeReport(report, 'drc')
  // An item without a description is shown as its JSON, and a position counts only if both
  // coordinates are numbers.
  expect(findings[0]).toEqual({
    source: 'drc',
    type: 'clearance',
    severity: 'warning',
    description: 'Too close',
    items: [
      { description: 'Track', pos: { x: 1, y: 2 } },
      { description: '{"uuid":"u","pos":{"x":"1"}}' },
      { description: 'R1' },
    ],
    excluded: true,
  })
  // "unused" is absent because `unconnected` is already a list, so `unconnected_items` isn't read.
  // A missing severity becomes "error".
  expect(findings.map(({ type, severity }) => `${type} ${severity}`)).toEqual([
    'clearance warning',
    'missing_connection error',
    'unconnected warning',
    'footprint error',
    'pin error',
    'label error',
  ])
  expect(findings[2]?.description).toBe('{"severity":"warning"}')
  expect(normalizeReport([{ type: 'bare list' }, null], 'erc').map(({ type }) => type)).toEqual(['bare list'])
  for (const unusable of [null, undefined, 0, '', 'text', { violations: {} }]) {
    expect(normalizeReport(unusable, 'drc')).toEqual([])
  }
})

test('findings hold every word of the query, the gravest first', () => {
  const finding = (severity: string, description: string, source = 'drc', item = 'U1'): CheckFinding => ({
    source,
    type: 'clearance',
    severity,
    description,
    items: [{ description: item }],
  })
  const list = [
    finding('info', 'Silkscreen'),
    finding('warning', 'Pad near edge'),
    finding('Error', 'Tracks cross', 'erc'),
    finding('error', 'Pad near pad', 'drc', 'Pad 2 of R7'),
  ]
  const indexes = (filter?: object) => filterCheckFindings(list, filter).map(({ index }) => index)
  // Severity is ranked regardless of case, so "Error" at 2 stays ahead of "error" at 3 by list
  // order; "info" has no rank and comes last.
  expect(indexes()).toEqual([2, 3, 1, 0])
  // Both words must occur, in any field and order: finding 1 has "pad" but no "r7".
  expect(indexes({ query: ' r7  PAD ' })).toEqual([3])
  expect(indexes({ severity: 'WARNING', source: 'all' })).toEqual([1])
  expect(indexes({ severity: 'all', source: 'erc' })).toEqual([2])
})
