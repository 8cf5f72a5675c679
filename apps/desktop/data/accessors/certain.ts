/** A question that is asked again whenever it may have another answer. */
export interface Check<Data> {
  /** The last answer, also while it is asked again. */
  data?: Data | undefined
  isFetching: boolean
  isError: boolean
}

/** The data as far as it is known to hold: undefined while it is read again, and after a failure. */
export const certain = <Data>({ data, isFetching, isError }: Check<Data>): Data | undefined =>
  isFetching || isError ? undefined : data
