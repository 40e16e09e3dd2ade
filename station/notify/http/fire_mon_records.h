#pragma once

#include "common/obj_addr.h"
#include "station/core/records/fire_mon_settings.h"
#include "station/core/time_key.h"

#include <json/forwards.h>

#include <vector>

/// An object as the fire-monitoring service knows it.
struct s_FireMonObjectDescribe {
    s_ObjAddr object = {};
    bool on = false;  ///< False tells the service to forget the object.
    TimeKey time = 0; ///< Of its last change, UTC.
    QString latitude = {};
    QString longitude = {};
    QString name = {};
    QString address = {};
    QString typeName = {};
    QString description = {};

    /// The service knows no partitions.
    qint64 Key() const { return object.NOMER; }
};

/// A journal row that is meant for the service.
struct s_FireMonObjectEvent {
    s_ObjAddr object = {};
    qint64 messageId = 0;
    TimeKey time = 0; ///< UTC.
    TimeKey objectChangeTime = 0;
    quint16 status = 0;
    quint16 alarm = 0;

    qint64 Key() const { return messageId; }
};

// The bodies of the requests: compact JSON arrays in UTF-8. They hold the password, so they are never logged.

QByteArray FireMonRequestBody(const std::vector<s_FireMonObjectDescribe>& objects, const s_FireMonConnSetts& setts);
QByteArray FireMonRequestBody(const std::vector<s_FireMonObjectEvent>& events, const s_FireMonConnSetts& setts);
QByteArray FireMonPingBody(const s_FireMonConnSetts& setts);

// The form in which records that the service has not taken wait on the disk. Reading throws Json::Exception.

Json::Value ToStoredJson(const s_FireMonObjectDescribe& object);
Json::Value ToStoredJson(const s_FireMonObjectEvent& event);
void FromStoredJson(const Json::Value& json, s_FireMonObjectDescribe& object);
void FromStoredJson(const Json::Value& json, s_FireMonObjectEvent& event);
