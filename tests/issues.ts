import type { ZodType } from 'zod'

/** What a record's validator finds wrong with a value, one line an issue: "sources.1.id: message". */
export const issues = (record: ZodType, value: unknown): string[] =>
  record.safeParse(value).error?.issues.map((issue) => `${issue.path.join('.')}: ${issue.message}`) ?? []
