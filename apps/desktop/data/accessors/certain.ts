interface Answer<Data> {
  data?: Data | undefined
  isFetching: boolean
  isError: boolean
}

/** The data as far as it is known to hold: undefined while it is read again, and after a failure. */
export const certain = <Data>({ data, isFetching, isError }: Answer<Data>): Data | undefined =>
  isFetching || isError ? undefined : data
