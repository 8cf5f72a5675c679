/*
 * Lets a worker answer requests with the parts that readDesignParts finds.
 */
import { readDesignParts } from './design-parts.ts'
import { answerRequests } from './worker-requests.ts'

answerRequests(readDesignParts)
