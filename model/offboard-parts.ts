/*
 * Describes the mechanical and electrical extras of a project as zod schemas and offers a built-in
 * catalog to pick them from. The schemas cover both what is stored for a project and what the
 * tools answer, and each TypeScript type is inferred from its schema, so the two can't drift
 * apart. A catalog part is looked up by its id or matched through its search text. A project line
 * carries its own name, kind and reference, the last of which can be numbered per kind from the
 * references already in use.
 */
import * as z from 'zod'
import { someText } from './fields.ts'

// Hardware of a product that stands on no board.

/** Lies at the project's root. */
export const PROJECT_PARTS_FILE = 'project.parts.json'

/**
 * The one list of kinds. The enum is built from it, and the two tables below are keyed by it, so a
 * new kind doesn't type-check until it has a label and a prefix. "as const" keeps the literal
 * words; without it the kinds would widen to plain strings.
 */
export const OFFBOARD_KINDS = ['motor', 'display', 'standoff', 'fastener', 'enclosure', 'accessory'] as const

export const OffboardKind = z.enum(OFFBOARD_KINDS)
export type OffboardKind = z.infer<typeof OffboardKind>

export const OFFBOARD_KIND_LABELS: Record<OffboardKind, string> = {
  motor: 'Motor',
  display: 'Display',
  standoff: 'Standoff',
  fastener: 'Fastener',
  enclosure: 'Enclosure',
  accessory: 'Accessory',
}

/**
 * Put before a number to form a reference, so a first display becomes "DS1". The prefixes differ
 * from each other, which lets a reference tell its kind. Lines that are already stored keep their
 * reference when a prefix changes here, and numbering under the new prefix starts again at 1.
 */
export const OFFBOARD_REF_PREFIX: Record<OffboardKind, string> = {
  motor: 'M',
  display: 'DS',
  standoff: 'ST',
  fastener: 'H',
  enclosure: 'ENC',
  accessory: 'A',
}

/**
 * The description has to be present but may be empty. Specs map text to text, so figures are
 * written as strings, such as currentA: '1.7', with the unit in the key or in the value.
 */
export const OffboardCatalogPart = z.object({
  id: someText,
  name: someText,
  kind: OffboardKind,
  description: z.string(),
  mpn: z.string().optional(),
  manufacturer: z.string().optional(),
  specs: z.record(z.string(), z.string()).optional(),
  /** Further words under which a search finds the part. */
  aliases: z.array(z.string()).optional(),
})
export type OffboardCatalogPart = z.infer<typeof OffboardCatalogPart>

/**
 * Holds its own copy of name, kind and part number, so it can be read without the catalog. Nothing
 * here checks that catalogId still names a catalog part. A quantity of 0 or 1.5 is refused; a part
 * that is no longer needed has to be removed from the list instead.
 */
export const ProjectPartLine = z.object({
  id: someText,
  /** The catalog part that the line was made from. */
  catalogId: z.string().optional(),
  ref: someText,
  name: someText,
  kind: OffboardKind,
  /** How many go into one built product. */
  qty: z.int().positive(),
  mpn: z.string().optional(),
  manufacturer: z.string().optional(),
  notes: z.string().optional(),
  fields: z.record(z.string(), z.string()).optional(),
})
export type ProjectPartLine = z.infer<typeof ProjectPartLine>

/**
 * Only a file with schema 1 is read; any other number fails the parse. An empty list of parts is
 * valid. Two lines with the same id or ref pass as well, so whoever adds lines has to keep them
 * distinct.
 */
export const ProjectPartsFile = z.object({ schema: z.literal(1), parts: z.array(ProjectPartLine) })
export type ProjectPartsFile = z.infer<typeof ProjectPartsFile>

/** The hardware of a project: the answer of the tools that list or change it. */
export const ProjectParts = ProjectPartsFile.pick({ parts: true })
export type ProjectParts = z.infer<typeof ProjectParts>

/** The answer of "parts_search". */
export const OffboardCatalogParts = z.object({ parts: z.array(OffboardCatalogPart) })
export type OffboardCatalogParts = z.infer<typeof OffboardCatalogParts>

/**
 * Compares the exact id, including case, and gives undefined for an unknown one. The catalog is a
 * constant declared further down, so this may only be called once the module has finished loading;
 * an earlier call would throw.
 */
export function findOffboardCatalogPart(id: string): OffboardCatalogPart | undefined {
  return OFFBOARD_CATALOG.find((part) => part.id === id)
}

/** The lower-case text in which a search looks for its words. */
export function haystack(part: OffboardCatalogPart): string {
  // The defaults matter because many parts lack these fields: spreading an undefined list or
  // taking the values of undefined specs would throw.
  const { id, name, kind, description, mpn, manufacturer, aliases = [], specs = {} } = part
  // Only the values of the specs are searched, not their keys: the M3 hex nut is found by "m3" but
  // not by "thread". Missing part numbers and empty texts are dropped so that they leave no double
  // blanks. Since the result is in lower case, the words looked for must be too.
  return [id, name, kind, description, mpn, manufacturer, ...aliases, ...Object.values(specs)]
    .filter(Boolean)
    .join(' ')
    .toLowerCase()
}

/** The first free reference of the kind, such as "M2" beside "M1" and "M3". */
export function nextOffboardRef(kind: OffboardKind, used: string[]): string {
  // Compared as whole strings, so case counts, and references of other kinds don't get in the way.
  const taken = new Set(used)
  let number = 1
  // Gaps are filled before the row is extended: for a motor with "M1" and "M3" in use, M1 is taken
  // and M2 is free, so the loop stops at 2. With nothing in use it stops at 1 straight away.
  while (taken.has(`${OFFBOARD_REF_PREFIX[kind]}${number}`)) number += 1
  // The reference isn't reserved. A caller that adds several lines has to put each result into the
  // used list before asking again, or it gets the same one twice.
  return `${OFFBOARD_REF_PREFIX[kind]}${number}`
}

/** Common parts that every project can choose from. */
export const OFFBOARD_CATALOG: readonly OffboardCatalogPart[] = [
  {
    id: 'nema-17-stepper',
    name: 'NEMA 17 stepper motor',
    kind: 'motor',
    description: '1.8° bipolar stepper, 42 mm face. Typical robotics axis motor.',
    mpn: '17HS4401',
    manufacturer: 'Generic',
    specs: { frame: 'NEMA 17', stepAngle: '1.8°', currentA: '1.7' },
    aliases: ['nema17', 'stepper', '42mm stepper'],
  },
  {
    id: 'nema-23-stepper',
    name: 'NEMA 23 stepper motor',
    kind: 'motor',
    description: 'Larger 1.8° bipolar stepper for heavier axes.',
    mpn: '23HS6620',
    manufacturer: 'Generic',
    specs: { frame: 'NEMA 23', stepAngle: '1.8°' },
    aliases: ['nema23', 'stepper'],
  },
  {
    id: 'sg90-servo',
    name: 'SG90 micro servo',
    kind: 'motor',
    description: '9 g analog hobby servo, 4.8–6 V.',
    mpn: 'SG90',
    manufacturer: 'Tower Pro',
    specs: { voltage: '4.8-6V', torqueKgCm: '1.8' },
    aliases: ['servo', 'hobby servo', '9g'],
  },
  {
    id: 'dc-gearmotor-12v',
    name: '12 V DC gearmotor',
    kind: 'motor',
    description: 'Brushed DC gearmotor for simple drivetrains.',
    specs: { voltage: '12V' },
    aliases: ['dc motor', 'gearmotor'],
  },
  {
    id: 'ssd1306-oled-128x64',
    name: '0.96 in OLED display (SSD1306)',
    kind: 'display',
    description: '128×64 monochrome OLED, I²C. Common robotics status screen.',
    mpn: 'SSD1306-128x64',
    manufacturer: 'Generic',
    specs: { interface: 'I2C', pixels: '128x64', sizeIn: '0.96' },
    aliases: ['oled', 'ssd1306', 'screen', 'display'],
  },
  {
    id: 'hd44780-16x2',
    name: '16×2 character LCD (HD44780)',
    kind: 'display',
    description: 'Alphanumeric LCD module, typically I²C backpack or parallel.',
    mpn: 'LCD1602',
    manufacturer: 'Generic',
    specs: { columns: '16', rows: '2' },
    aliases: ['lcd', '1602', 'character display'],
  },
  {
    id: 'ili9341-tft-28',
    name: '2.8 in TFT display (ILI9341)',
    kind: 'display',
    description: 'Color TFT, SPI, 240×320.',
    mpn: 'ILI9341-2.8',
    manufacturer: 'Generic',
    specs: { interface: 'SPI', pixels: '240x320', sizeIn: '2.8' },
    aliases: ['tft', 'ili9341', 'color display'],
  },
  {
    id: 'm3-standoff-hex-12',
    name: 'M3 hex standoff 12 mm',
    kind: 'standoff',
    description: 'Brass or nylon hex standoff for board stacking.',
    specs: { thread: 'M3', lengthMm: '12' },
    aliases: ['standoff', 'spacer', 'm3'],
  },
  {
    id: 'm25-standoff-hex-10',
    name: 'M2.5 hex standoff 10 mm',
    kind: 'standoff',
    description: 'Shorter hex standoff for compact stacks.',
    specs: { thread: 'M2.5', lengthMm: '10' },
    aliases: ['standoff', 'spacer', 'm2.5'],
  },
  {
    id: 'm3-screw-ph-8',
    name: 'M3 Phillips screw 8 mm',
    kind: 'fastener',
    description: 'Machine screw for M3 standoffs and mounts.',
    specs: { thread: 'M3', lengthMm: '8', drive: 'Phillips' },
    aliases: ['screw', 'bolt', 'm3'],
  },
  {
    id: 'm2-screw-ph-6',
    name: 'M2 Phillips screw 6 mm',
    kind: 'fastener',
    description: 'Small machine screw for displays and brackets.',
    specs: { thread: 'M2', lengthMm: '6', drive: 'Phillips' },
    aliases: ['screw', 'm2'],
  },
  {
    id: 'm3-hex-nut',
    name: 'M3 hex nut',
    kind: 'fastener',
    description: 'Hex nut for M3 screws and standoffs.',
    specs: { thread: 'M3' },
    aliases: ['nut', 'm3'],
  },
  {
    id: 'm3-washer',
    name: 'M3 washer',
    kind: 'fastener',
    description: 'Flat washer for M3 hardware.',
    specs: { thread: 'M3' },
    aliases: ['washer', 'm3'],
  },
  {
    id: 'fan-40mm-12v',
    name: '40 mm 12 V DC fan',
    kind: 'accessory',
    description: 'Square axial fan for enclosure cooling.',
    specs: { sizeMm: '40', voltage: '12V' },
    aliases: ['fan', 'cooling'],
  },
  {
    id: '18650-holder',
    name: '18650 battery holder',
    kind: 'accessory',
    description: 'Single-cell 18650 holder with spring contacts.',
    specs: { cell: '18650' },
    aliases: ['battery', '18650', 'cell holder'],
  },
]
