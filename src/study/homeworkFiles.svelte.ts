import { throughOutages } from '#api/outages.ts';
import { uploadFile } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { isImageFile } from '#base/files.ts';
import { textKey } from '#base/textKey.ts';

/** A file that waits for its grading. */
export interface HomeworkFile {
  id: string;
  name: string;
}

interface Upload {
  projectId?: string;
  /** Whether the model that will grade can see. */
  takesPictures: boolean;
  /** Lets the person crop a picture. */
  preparePicture: (file: File) => Promise<File>;
  /** Refuses a file by throwing why. */
  check: (file: File) => void;
}

/** The files of a homework that is still to be graded, in the order in which they were uploaded. */
export class HomeworkFiles {
  list = $state.raw<HomeworkFile[]>([]);
  uploading = $state(false);

  /** One after the other. A file that can't go keeps no other back; why the first of them can't is thrown. */
  async upload(picked: File[], { projectId, takesPictures, preparePicture, check }: Upload) {
    if (this.uploading || !picked.length) return;
    this.uploading = true;
    const failures: unknown[] = [];
    const uploadOne = async (file: File) => {
      const isPicture = isImageFile(file);
      if (isPicture && !takesPictures)
        throw textKey('Selected model(s) do not support image inputs');
      const prepared = isPicture ? await preparePicture(file) : file;
      check(prepared);
      const metadata = { kind: 'homework' as const, project_id: projectId };
      const token = readSessionToken();
      const send = () => uploadFile(token, prepared, metadata, !isImageFile(prepared));
      const { id } = await (picked.length > 1 ? throughOutages(send) : send());
      this.list = [...this.list, { id, name: prepared.name }];
    };
    for (const file of picked) await uploadOne(file).catch((failure) => failures.push(failure));
    this.uploading = false;
    if (failures.length) throw failures[0];
  }

  /** Takes files off the list; the service keeps them. */
  drop(ids: string[]) {
    this.list = this.list.filter(({ id }) => !ids.includes(id));
  }
}
