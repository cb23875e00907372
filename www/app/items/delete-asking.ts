import type { Deferred } from '../core/deferred.ts';
import { confirmDelete } from '../widgets/dialogs/confirm-delete.ts';

/** Asks, and deletes. A swiped row comes back unless the server has agreed; `remove` tells the user of a failure. */
export async function deleteAsking(
  question: string,
  remove: () => Promise<unknown>,
  swipe?: Deferred,
): Promise<void> {
  try {
    if (!(await confirmDelete(question))) return swipe?.reject(new Error('The user keeps it'));
    await remove();
    swipe?.resolve();
  } catch (error) {
    swipe?.reject(error);
  }
}
