/*
 * Sends photos of users, groups and contacts along with the media type of the image. The methods
 * ending in `WithFileType` pass their parameters through `setContentType`, then hand the result to
 * the operation of the same name without that ending, which comes from the `common` table.
 */
import { topicClient } from '../runtime/client.ts';
import type { CallOptions } from '../runtime/requester.ts';
import type { Params } from '../runtime/table.ts';
import { common } from './admin-service.g.ts';
import type { AdminCalls } from './records.ts';

type Upload<Name extends keyof typeof common> = Params<(typeof common)[Name]> & {
  /** The image's media type. */
  fileType: string;
};

/** The platform's tenants, and their users and devices. */
export class AdminService extends topicClient<typeof common, AdminCalls>(
  'Admin',
  'platform-api-admin',
  common,
) {
  updateUserPhotoWithFileType(params: Upload<'updateUserPhoto'>) {
    return this.updateUserPhoto(this.setContentType(params));
  }

  updateUserPhotoByAccountIdWithFileType(params: Upload<'updateUserPhotoByAccountId'>) {
    return this.updateUserPhotoByAccountId(this.setContentType(params));
  }

  updateGroupPhotoWithFileType(params: Upload<'updateGroupPhoto'>) {
    return this.updateGroupPhoto(this.setContentType(params));
  }

  updateGroupPhotoByAccountIdWithFileType(params: Upload<'updateGroupPhotoByAccountId'>) {
    return this.updateGroupPhotoByAccountId(this.setContentType(params));
  }

  updateContactPhotoWithFileType(params: Upload<'updateContactPhoto'>) {
    return this.updateContactPhoto(this.setContentType(params));
  }

  updateContactPhotoByAccountIdWithFileType(params: Upload<'updateContactPhotoByAccountId'>) {
    return this.updateContactPhotoByAccountId(this.setContentType(params));
  }

  /**
   * Sets the "content-type" header to the file's type, unless the caller has set it. Without one, bytes would be
   * sent as JSON.
   */
  setContentType<T extends { fileType: string; options?: CallOptions }>(params: T): T {
    // The headers are copied first, so a headers object that the caller shares between requests
    // isn't written to.
    const headers = { ...params.options?.headers };
    // An empty "content-type" counts as not set. With `fileType` "image/png" and no options, the
    // headers become { 'content-type': 'image/png' }.
    headers['content-type'] ||= params.fileType;
    // The caller's own record gets the new `options`, so a record that is passed again already
    // carries its type, and that one wins over a changed `fileType`.
    params.options = { ...params.options, headers };
    return params;
  }
}
