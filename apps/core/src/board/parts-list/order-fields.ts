/** What a designer has written down about where a part can be got. */
export interface Orderable {
  manufacturer?: string
  /** The manufacturer's part number. */
  mpn?: string
  /** The supplier's number for it. */
  sku?: string
  supplier?: Supplier
}

export type Supplier = 'lcsc' | 'digikey' | 'mouser' | 'farnell'

/** Names of fields without spaces and signs, in the order in which they count. Everybody calls them otherwise. */
const MANUFACTURER = ['manufacturer', 'mfr', 'mfg', 'mf', 'manufacturername', 'manf']
const PART_NUMBER = [
  'mpn',
  'manufacturerpartnumber',
  'manufacturerpart',
  'manufacturerpn',
  'mfrpartnumber',
  'mfrpart',
  'mfrpn',
  'mfgpartnumber',
  'mfgpn',
  'mfpn',
  'partnumber',
  'partno',
  'partnum',
  'part',
  'mp',
]
const SUPPLIERS: Record<string, Supplier | undefined> = {
  lcsc: 'lcsc',
  lcscpart: 'lcsc',
  lcscpartnumber: 'lcsc',
  lcscpn: 'lcsc',
  jlcpcb: 'lcsc',
  jlcpcbpart: 'lcsc',
  jlcpcbpartnumber: 'lcsc',
  jlc: 'lcsc',
  digikey: 'digikey',
  digikeypart: 'digikey',
  digikeypartnumber: 'digikey',
  digikeypn: 'digikey',
  dk: 'digikey',
  mouser: 'mouser',
  mouserpart: 'mouser',
  mouserpartnumber: 'mouser',
  mouserpn: 'mouser',
  farnell: 'farnell',
  sku: undefined,
}

const keyOf = (name: string) => name.toLowerCase().replaceAll(/[^a-z0-9]/g, '')

/** Whether a field tells something: many are there and empty, or lead to a page. */
const isSaid = (text: string) => text !== '' && !/^(?:https?:|n\/?a$|-$)/i.test(text)

const ORDER_KEYS = new Set([...MANUFACTURER, ...PART_NUMBER, ...Object.keys(SUPPLIERS)])

/** The fields by which somebody would order a part. */
export const orderFields = (fields: Readonly<Record<string, string>>): [name: string, text: string][] =>
  Object.entries(fields).filter(([name, text]) => ORDER_KEYS.has(keyOf(name)) && isSaid(text.trim()))

/** What a part's fields tell, each text as it is shown. */
export function orderable(fields: ReadonlyMap<string, string>, shown: (text: string) => string): Orderable {
  const texts = new Map<string, string>()
  for (const [name, text] of fields) {
    const key = keyOf(name)
    const value = texts.has(key) ? '' : shown(text)
    if (isSaid(value)) texts.set(key, value)
  }
  const first = (names: string[]) => names.find((name) => texts.has(name))
  const [manufacturer, mpn, sku] = [MANUFACTURER, PART_NUMBER, Object.keys(SUPPLIERS)].map(first)
  const supplier = sku && SUPPLIERS[sku]
  return {
    ...(manufacturer && { manufacturer: texts.get(manufacturer) ?? '' }),
    ...(mpn && { mpn: texts.get(mpn) ?? '' }),
    ...(sku && { sku: texts.get(sku) ?? '' }),
    ...(supplier && { supplier }),
  }
}
