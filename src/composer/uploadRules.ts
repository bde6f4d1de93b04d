import type { CatalogModel } from '#api/assistants.ts';
import type { AppConfig, SessionUser } from '#api/session.ts';
import { asRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import { contentTypeAccepted, mediaContentType } from '#composer/mediaTypes.ts';
import type { TextValues } from '#locales/translator.ts';

/** Why something is refused, as a text's key with its values. */
export type Refusal = [key: string, values?: TextValues];

const MEGABYTE = 1024 * 1024;

/** Why the service can't take a file; null when it can. */
export function checkUpload(file: File, limits: AppConfig['file']): Refusal | null {
  const maxSize = limits?.max_size;
  if (maxSize != null && file.size > maxSize * MEGABYTE)
    return [textKey('File size should not exceed {{maxSize}} MB.'), { maxSize }];
  if (file.size === 0) return [textKey('You cannot upload an empty file.')];
  const media = mediaContentType(file);
  const { enabled, supported_content_types } = limits?.media_processing ?? {};
  if (media && !(enabled && contentTypeAccepted(media, supported_content_types)))
    return [
      textKey(
        'This audio or video format cannot be processed. Upload a supported document, image, or transcript instead.',
      ),
    ];
  return null;
}

/** Of these models, the ones that can do it. What the catalogue doesn't say doesn't count against them. */
export function capableModels(
  ids: string[],
  capability: 'vision' | 'file_upload',
  catalogue: CatalogModel[],
): string[] {
  const find = (id?: string | null) => catalogue.find((model) => model.id === id);
  const says = (model?: CatalogModel) => model?.info?.meta?.capabilities?.[capability];
  return ids.filter((id) => {
    const model = find(id);
    // A model built on another one sees with its eyes.
    return (says(model) ?? says(find(model?.info?.base_model_id))) !== false;
  });
}

/** Why nothing can be attached to a question to these models; null when something can. */
export function checkAttaching(
  person: SessionUser | null | undefined,
  modelIds: string[],
  catalogue: CatalogModel[],
): Refusal | null {
  const mayAttach =
    person?.role === 'admin' || asRecord(person?.access?.conversation).attachments === true;
  if (!mayAttach) return [textKey('You do not have permission to upload files.')];
  if (capableModels(modelIds, 'file_upload', catalogue).length < modelIds.length)
    return [textKey('Model(s) do not support file upload')];
  return null;
}
