/*
 * Gives a select one option per order status, in the order of `CART_ITEM_STATUSES`.
 */
import { CART_ITEM_STATUSES } from '@orvenix/model/shopping'
import { STATUS_LABEL } from './cart-items.ts'

export const StatusOptions = () =>
  CART_ITEM_STATUSES.map((status) => (
    <option key={status} value={status}>
      {STATUS_LABEL[status]}
    </option>
  ))
